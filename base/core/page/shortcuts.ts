import { type Disposable, toDisposable } from '../common/lifecycle';
import { processLog } from '../common/process-log';

// Keyboard shortcuts on layers. The page has its own layer to begin with; a dialog puts another on top and removes it when
// it closes. A key goes to the topmost layer first and then down, until a binding keeps it. A region is a part of a
// layer that hears keys only while it is the current one, like the chart that was clicked last.
//
// Each page listens on its own window. An embedded view is a page of its own in a frame, and keys pressed there never
// reach the page around it: they belong to that view, but for the one that finds menus (`shell/page/frames.ts`).

export type LayerId = number;

export interface ShortcutOptions {
  /** Like "f5", "enter", "esc", "del", "ctrl+a", in any case. */
  key: string;
  /** A layer or region. */
  layer: LayerId;
  /** Keeps the key from the layers below. */
  disBubble?: boolean;
  /** Only this physical key: "NumpadEnter" and "Enter" are both "enter". */
  code?: string;
  /**
   * The panel that the key belongs to: it counts only while that is seen, so that several panels of a page may have the
   * same keys. Of several that are seen the one in which the key was pressed hears it, else the first.
   */
  panel?(): SeenElement | null | undefined;
  /** Asked at each press; false leaves the key to the others. Unasked, a binding gets no key that edits a text field. */
  accepts?(press: KeyPress): boolean;
}

/** What a handler gets of the keyboard event. */
export type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'isComposing' | 'defaultPrevented' | 'preventDefault'
> & {
  readonly target?: EventTarget | null;
  /** It comes because the key is held down. */
  readonly repeat?: boolean;
};

export type SeenElement = Pick<Element, 'checkVisibility' | 'contains'>;

export type KeyHandler = (press: KeyPress) => void;

export interface KeyTarget {
  addEventListener(type: 'keydown', listener: (press: KeyPress) => void): void;
}

/** Ends with `dispose`. */
export interface ShortcutBinding extends Disposable {
  readonly key: string;
  readonly layer: LayerId;
}

interface Layer {
  readonly id: LayerId;
  /** The layer that a region is part of. */
  readonly parent?: LayerId;
  /** Several of a key only where each belongs to a panel. */
  readonly keys: Map<string, Binding[]>;
}
type Binding = ShortcutOptions & { handler: KeyHandler };

export const BASE_LAYER: LayerId = 0;
/** Below all others: keys of the window itself, in whatever layer they are pressed. */
export const WINDOW_LAYER: LayerId = -1;

export class Shortcuts {
  /** The topmost last. */
  private layers: Layer[] = [WINDOW_LAYER, BASE_LAYER].map((id) => ({ id, keys: new Map() }));
  private readonly regions = new Map<LayerId, Layer>();
  private currentRegion: Layer | undefined;
  private lastId = BASE_LAYER;
  private listening = false;

  /** Listens from the first binding on. */
  constructor(private readonly target: () => KeyTarget) {}

  isSupport(key: string): boolean {
    return supported.test(normalize(key));
  }

  /** Puts a layer on top of the others. */
  createLayer(): LayerId {
    this.layers.push({ id: ++this.lastId, keys: new Map() });
    return this.lastId;
  }

  /** Drops a layer with its keys and regions, wherever it stands. The page's own layer stays. */
  removeLayer(layer: LayerId): void {
    if (layer <= BASE_LAYER) return;
    this.layers = this.layers.filter((other) => other.id !== layer);
    for (const region of this.regions.values()) {
      if (region.parent === layer) this.removeRegion(region.id);
    }
  }

  getActiveLayerId(): LayerId {
    return this.layers.at(-1)!.id;
  }

  /** A region of the active layer. */
  createRegion(): LayerId {
    const region = { id: ++this.lastId, parent: this.getActiveLayerId(), keys: new Map() };
    this.regions.set(region.id, region);
    return region.id;
  }

  setRegion(region: LayerId): void {
    this.currentRegion = this.regions.get(region);
  }

  removeRegion(region: LayerId): void {
    this.regions.delete(region);
    if (this.currentRegion?.id === region) this.currentRegion = undefined;
  }

  /** Undefined, with a warning in the log, when the key can't be bound. Keys come out of settings. */
  bind(options: ShortcutOptions, handler: KeyHandler): ShortcutBinding | undefined {
    const key = normalize(options.key);
    const layer = this.find(options.layer);
    if (!key) return refuse('快捷键key必传');
    if (!layer) return refuse('快捷键layerId必传');
    if (!supported.test(key)) return refuse('此快捷键不在白名单内: ', key);
    const others = layer.keys.get(key) ?? [];
    const isTaken = others.some(({ panel }) => !panel || !options.panel || panel() === options.panel());
    if (isTaken) return refuse('对应key和layer的快捷键重复绑定过: ', key, layer.id);

    const entry = { ...options, handler };
    layer.keys.set(key, [...others, entry]);
    this.listen();
    const release = toDisposable(() => {
      const left = layer.keys.get(key)?.filter((other) => other !== entry);
      if (left?.length) layer.keys.set(key, left);
      else layer.keys.delete(key);
    });
    return { key, layer: layer.id, dispose: () => release.dispose() };
  }

  unbind(key: string, layer: LayerId): void {
    if (!this.find(layer)?.keys.delete(normalize(key))) {
      processLog.warn('没有找到要解绑对应key,layer的快捷键: ', key, layer);
    }
  }

  private find(id: LayerId): Layer | undefined {
    return this.layers.find((layer) => layer.id === id) ?? this.regions.get(id);
  }

  private listen(): void {
    if (this.listening) return;
    this.listening = true;
    this.target().addEventListener('keydown', (press) => this.press(press));
  }

  private press(press: KeyPress): void {
    // the Enter that ends the input of a Chinese word must not send an order
    if (press.isComposing || press.defaultPrevented || press.metaKey) return;
    const name = nameOf(press);
    const isTyped = editing.test(name) && isTextField(press.target);
    for (const layer of this.heard()) {
      const binding = bindingSeen(layer.keys.get(name), press);
      if (!binding || (binding.code && binding.code !== press.code)) continue;
      if (binding.accepts ? !binding.accepts(press) : isTyped) continue;
      // or F5 would load the page again
      if (!isTyped) press.preventDefault();
      if (!press.repeat || goesOn.test(name)) binding.handler(press);
      if (binding.disBubble) return;
    }
  }

  /** A snapshot: what a handler opens does not hear the key that opened it. */
  private heard(): Layer[] {
    const region = this.currentRegion;
    return this.layers.toReversed().flatMap((layer) => (region?.parent === layer.id ? [region, layer] : [layer]));
  }
}

function bindingSeen(bindings: readonly Binding[] = [], { target }: KeyPress): Binding | undefined {
  const seen = bindings.filter(({ panel }) => !panel || panel()?.checkVisibility({ visibilityProperty: true }));
  return seen.find(({ panel }) => target && panel?.()?.contains(target as Node)) ?? seen[0];
}

/** The page's shortcuts. */
export const shortcutUtil = new Shortcuts(() => window);

const aliases: Record<string, string> = {
  escape: 'esc',
  delete: 'del',
  arrowup: 'up',
  arrowdown: 'down',
  arrowleft: 'left',
  arrowright: 'right',
  ' ': 'space',
  '`': 'tilde',
  '~': 'tilde',
};

/** Letters and digits only with Ctrl or Alt: by themselves they are typed into fields. */
const supported =
  /^(?:(?:ctrl\+)?(?:alt\+)?(?:shift\+)?(?:f[1-9]|f1[0-2]|enter|esc|tab|space|up|down|left|right|home|end|pageup|pagedown|insert|del|backspace|tilde)|(?:ctrl\+|alt\+|ctrl\+alt\+)(?:shift\+)?[a-z\d])$/;

/** Keys that go on for as long as they are held. All others would do the same again and again, and answer what comes up meanwhile. */
const goesOn = /(^|\+)(up|down|left|right|home|end|pageup|pagedown|tab|backspace)$/;

/** Keys that write, delete, mark or move in a text. */
const editing = /^(?:(?:ctrl\+)?(?:shift\+)?(?:backspace|del|left|right|home|end|space|tilde)|ctrl\+[acvxyz])$/;

/** What is typed there is its text. */
export function isTextField(target: EventTarget | null | undefined): boolean {
  const fields = 'input:not([type=checkbox], [type=radio], [type=button]), textarea, [contenteditable]';
  return (target as Partial<Element> | null | undefined)?.matches?.(fields) ?? false;
}

function nameOf(press: KeyPress): string {
  const modifiers = `${press.ctrlKey ? 'ctrl+' : ''}${press.altKey ? 'alt+' : ''}${press.shiftKey ? 'shift+' : ''}`;
  const key = press.key.toLowerCase();
  return modifiers + (aliases[key] ?? key);
}

/** "Shift+Ctrl+Delete" as "ctrl+shift+del". */
function normalize(text: string): string {
  const parts = text.toLowerCase().split('+');
  const key = parts.pop() ?? '';
  const modifiers = ['ctrl', 'alt', 'shift'].filter((modifier) => parts.includes(modifier));
  return [...modifiers, aliases[key] ?? key].join('+');
}

function refuse(...reason: unknown[]): undefined {
  processLog.warn(...reason);
}
