export const loginSize = { width: 1011, height: 533 };
/** The first window that people see. The main window is made before it. */
export const firstWindow = { id: 2, ...loginSize };
