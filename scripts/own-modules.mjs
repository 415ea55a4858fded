// Runs before each test file that shares its worker with others. They share what is loaded and compiled, never what a
// module remembers, the log that a file installs, or modules that were made with another file's mocks.
import { vi } from 'vitest';

vi.resetModules();
delete globalThis[Symbol.for('process-log')];
