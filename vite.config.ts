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
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      output: {
        // The trace of what a user did names dialogs by their components.
        keepNames: true,
        // A start fetches three files in place of fifty: what the login needs, then the frame with what it brings, then the till.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'], priority: 3 },
            { name: 'frame', test: /screens[\\/]shell[\\/]main-frame-screen/, priority: 2 },
            { name: 'till', test: /screens[\\/]touch-till[\\/]pos-screen/, priority: 1 },
          ],
        },
      },
    },
  },
});
