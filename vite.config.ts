import { basename } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/** Each part of the kit brings its own styles, in a layer below ours: only those that the till uses are sent. */
const kitStyles: Plugin = {
  name: 'kit-styles',
  transform: {
    filter: { id: /@mantine[\\/]core[\\/].+\.css\.mjs$/ },
    handler: (code, id) => ({ code: `import '@mantine/core/styles/${basename(id).split('.')[0]}.layer.css';\n${code}`, moduleSideEffects: true }),
  },
};

export default defineConfig({
  plugins: [react(), kitStyles],
  build: {
    outDir: 'dist/page',
    emptyOutDir: true,
    target: 'chrome100',
    // Every browser of that age has it; the two pages would share a file for it.
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: ['index.html', 'customer-display.html'],
      output: {
        // The trace of what a user did names dialogs by their components.
        keepNames: true,
        // A start fetches three files in place of fifty: what the login needs, then the frame with what it brings, then the till.
        codeSplitting: {
          groups: [
            // The customer's window brings little: what it shares with the till, and no more of that.
            { name: 'display', test: /displays[\\/]customer[\\/]/, priority: 4 },
            { name: 'start', tags: ['$initial'], test: (id) => !id.includes('customer-display'), priority: 3 },
            { name: 'frame', test: /screens[\\/]shell[\\/]main-frame-screen/, priority: 2 },
            { name: 'till', test: /screens[\\/]touch-till[\\/]pos-screen/, priority: 1 },
          ],
        },
      },
    },
  },
});
