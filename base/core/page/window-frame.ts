/** Some title bar has the window's buttons already, the system's or the browser's, unless the window fills the screen. */
export function hasFrame(): boolean {
  return !matchMedia('(display-mode: fullscreen)').matches;
}
