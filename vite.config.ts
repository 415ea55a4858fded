import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: import.meta.dirname,
  base: '/pages/',
  publicDir: false,
  logLevel: 'warn',
  plugins: [react()],
  build: {
    outDir: 'dist/pages',
    emptyOutDir: true,
    target: 'chrome120',
    // the pages' policy allows no inline scripts, and data: scripts neither
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 4000,
  },
});
