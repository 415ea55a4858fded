/*
 * Turns wheel, track presses and thumb drags into one position between 0 and the content length
 * minus the visible length. All user input ends in `scrollTo`, which clamps, redraws the thumb and
 * emits 'scroll'; moving the content is left to the listener. `setScroll` is the way back, for
 * content that has already moved, and emits nothing. Until `setDimension` has given the sizes the
 * range is empty and the track stays hidden.
 */
import { type Disposable, DisposableStore, toDisposable } from '../../../core/common/lifecycle';
import { zoomOf } from '../../../core/page/root';
import { NamedEvents } from '../../common/grid/events';
import { listen } from './dom';

interface ScrollbarEvents {
  /** The new position. */
  scroll: number;
  /** The wheel goes on where nothing more is. */
  'past-end': undefined;
  /** The user drags the bar. */
  'vert-scroll': undefined;
  'hori-scroll': undefined;
}

export interface ScrollbarOptions {
  horizontal?: boolean;
  position?: number;
}

const LEAST_THUMB = 24;
/** Wheels that count lines or pages, in pixels. */
const wheelUnits = [1, 27, 270];

/**
 * A scrollbar of our own at the edge of an element whose content is moved by whoever listens. It also hears the wheel
 * over that element. Content may be longer than the browser's own scrolling can measure.
 */
export class Scrollbar implements Disposable {
  private readonly track = document.createElement('div');
  private readonly thumb = document.createElement('div');
  private readonly events = new NamedEvents<ScrollbarEvents>();
  readonly on = this.events.on.bind(this.events);
  private readonly owned = new DisposableStore();
  private readonly isHorizontal: boolean;
  private position: number;
  private client = 0;
  private length = 0;

  constructor(host: HTMLElement, { horizontal = false, position = 0 }: ScrollbarOptions = {}) {
    this.isHorizontal = horizontal;
    this.position = position;
    this.track.className = horizontal ? 'Scrollbar horizontal' : 'Scrollbar vertical';
    this.thumb.className = 'ScrollbarThumb';
    this.track.append(this.thumb);
    host.append(this.track);
    this.owned.add(toDisposable(() => this.track.remove()));
    // Not passive, since `wheel` has to call `preventDefault`, which a passive listener can't.
    this.owned.add(listen(host, 'wheel', (event) => this.wheel(event), { passive: false }));
    this.owned.add(listen(this.track, 'pointerdown', (event) => this.press(event)));
    this.draw();
  }

  /**
   * Shorter content pulls the position back without a 'scroll' event: at 600 with 400 of 1000
   * visible, a new length of 700 leaves 300.
   */
  setDimension(client: number, length: number): void {
    if (client === this.client && length === this.length) return;
    this.client = client;
    this.length = length;
    this.position = this.clamp(this.position);
    this.draw();
  }

  /** Moves there and tells. */
  scrollTo(position: number): void {
    const next = this.clamp(position);
    if (next === this.position) return;
    this.setScroll(next);
    this.events.emit('scroll', next);
  }

  scrollBy(distance: number): void {
    this.scrollTo(this.position + distance);
  }

  /** Shows where the content is, when something else moved it. */
  setScroll(position: number): void {
    // The value is taken unclamped, so it has to be in range already, as it is when it comes from
    // `scrollTo`.
    if (position === this.position) return;
    this.position = position;
    this.draw();
  }

  /** Pixels left to the end. */
  getBottom(): number {
    return Math.max(0, this.length - this.client - this.position);
  }

  setVisible(isVisible: boolean): void {
    this.track.classList.toggle('active', isVisible);
  }

  dispose(): void {
    this.owned.dispose();
  }

  private get most(): number {
    return Math.max(0, this.length - this.client);
  }

  private clamp(position: number): number {
    return Math.min(Math.max(0, position), this.most);
  }

  private get thumbSize(): number {
    // The thumb's share of the track is the visible share of the content: 400 of 1000 gives 160
    // px. For 100000 that would be 1.6 px, hence the lower limit. Zero means that nothing can be
    // scrolled, and `draw` hides the track.
    return this.most ? Math.max(LEAST_THUMB, (this.client * this.client) / this.length) : 0;
  }

  /** Positions a pixel of the thumb stands for. */
  private get ratio(): number {
    // With 400 of 1000 visible, 600 positions share the 240 px that a thumb of 160 leaves free, so
    // a pixel is 2.5. The 1 keeps the divisor above zero when the thumb fills the track.
    return this.most / Math.max(1, this.client - this.thumbSize);
  }

  private draw(): void {
    const size = this.thumbSize;
    this.track.hidden = !size;
    if (!size) return;
    const at = this.position / this.ratio;
    this.thumb.style.transform = this.isHorizontal ? `translateX(${at}px)` : `translateY(${at}px)`;
    this.thumb.style[this.isHorizontal ? 'width' : 'height'] = `${size}px`;
  }

  private wheel(event: WheelEvent): void {
    const isSideways = event.shiftKey || Math.abs(event.deltaX) > Math.abs(event.deltaY);
    // A bar takes only its own direction, so a vertical and a horizontal one can share a host.
    // With Ctrl the wheel is the browser's zoom.
    if (isSideways !== this.isHorizontal || event.ctrlKey) return;
    // With Shift the turn may come as `deltaY` alone, which then counts sideways. Three lines in
    // mode 1 make 81 px.
    const distance = (event.deltaX && isSideways ? event.deltaX : event.deltaY) * wheelUnits[event.deltaMode]!;
    const before = this.position;
    this.scrollBy(distance);
    // at its end the wheel belongs to what lies around
    if (before !== this.position) event.preventDefault();
    else if (distance > 0) this.events.emit('past-end', undefined);
  }

  private press(event: PointerEvent): void {
    if (event.button) return;
    event.preventDefault();
    const zoom = zoomOf(this.track);
    const along = (press: PointerEvent) => (this.isHorizontal ? press.clientX : press.clientY) / zoom;
    const box = this.track.getBoundingClientRect();
    if (event.target !== this.thumb) {
      const pressed = along(event) - (this.isHorizontal ? box.left : box.top) / zoom;
      // A press beside the thumb centres it there: at 200 px with a thumb of 160 the position
      // becomes (200 - 80) * 2.5 = 300. This comes before `from` is read, so that the drag goes on
      // from the new place.
      this.drag((pressed - this.thumbSize / 2) * this.ratio);
    }
    const start = along(event);
    // Each move is reckoned from the start of the drag, not from the last move, so pulling beyond
    // an end and back adds up no error.
    const from = this.position;
    const moves = new DisposableStore();
    // Captured, the pointer is followed outside the narrow track too, and losing the capture ends
    // the drag on release and on cancel alike.
    this.track.setPointerCapture(event.pointerId);
    this.setVisible(true);
    moves.add(listen(this.track, 'pointermove', (move) => this.drag(from + (along(move) - start) * this.ratio)));
    moves.add(
      listen(this.track, 'lostpointercapture', () => {
        this.setVisible(false);
        moves.dispose();
      }),
    );
  }

  private drag(position: number): void {
    this.scrollTo(position);
    this.events.emit(this.isHorizontal ? 'hori-scroll' : 'vert-scroll', undefined);
  }
}
