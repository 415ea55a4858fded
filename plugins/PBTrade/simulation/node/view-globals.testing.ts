// What the modules of a view's page find under these names, instead of what is global in this process. See `views.testing.ts`.

const own = Reflect.get(globalThis, Symbol.for('view-globals'));

export const { window, document, addEventListener, removeEventListener, OB } = own;
export const { setTimeout, setInterval, requestAnimationFrame, requestIdleCallback } = own;
export const { clearTimeout, clearInterval, cancelAnimationFrame, cancelIdleCallback } = own;
const self = window;

export { self as globalThis };
