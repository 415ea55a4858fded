import type { ContentsId } from '../../../shell/common/types';
import { siteFeatures, siteFreedoms } from '../../../shell/page/site-freedoms';
import type { WebFrames } from '../common/view-manager';

const longestLoad = 3000;

/** Frames for web sites. Their ids are below 0, where no page of the terminal has its own. */
export function createWebFrames(): WebFrames {
  const frames = new Map<ContentsId, HTMLIFrameElement>();
  let lastId = 0;
  // a site keeps its events to itself, but it takes the focus: what closes on a press outside closes then
  addEventListener('blur', () => {
    const frame = [...frames.values()].find((one) => one === document.activeElement);
    for (const type of ['pointerdown', 'mousedown']) frame?.dispatchEvent(new MouseEvent(type, { bubbles: true }));
  });
  return {
    async create(id, url) {
      const frame = document.createElement('iframe');
      frame.setAttribute('sandbox', siteFreedoms);
      Object.assign(frame, { className: 'web-frame', allow: siteFeatures, src: url });
      const loaded = new Promise((resolve) => {
        frame.onload = resolve;
        setTimeout(resolve, longestLoad);
      });
      // it is found by what its place is called
      const place = Object.assign(document.createElement('div'), { id });
      place.append(frame);
      container().append(place);
      frames.set(--lastId, frame);
      const made = lastId;
      await loaded;
      return made;
    },
    has: (id) => frames.has(id),
    show(id, bounds = {}) {
      const frame = frames.get(id);
      if (!frame) return;
      const { x = 0, y = 0, right = 0, bottom = 0, width, height } = bounds;
      const px = (size: number) => `${size}px`;
      Object.assign(frame.style, {
        visibility: 'visible',
        left: px(x),
        top: px(y),
        width: width === undefined ? `calc(100% - ${x + right}px)` : px(width),
        height: height === undefined ? `calc(100% - ${y + bottom}px)` : px(height),
      });
    },
    hide(id) {
      frames.get(id)?.style.setProperty('visibility', 'hidden');
    },
    load(id, url) {
      const frame = frames.get(id);
      if (frame) frame.src = url;
    },
    remove(id) {
      frames.get(id)?.parentElement?.remove();
      frames.delete(id);
    },
  };
}

function container(): Element {
  const known = document.getElementById('ObPluginContainer');
  if (known) return known;
  const made = document.createElement('div');
  made.id = 'ObPluginContainer';
  document.body.append(made);
  return made;
}
