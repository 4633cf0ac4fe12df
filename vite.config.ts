import { basename } from 'node:path';
import react from '@vitejs/plugin-react';
import { build, defineConfig, type Plugin } from 'vite';

/** Each part of the kit brings its own styles, in a layer below ours: only those that the till uses are sent. */
const kitStyles: Plugin = {
  name: 'kit-styles',
  transform: {
    filter: { id: /@mantine[\\/]core[\\/].+\.css\.mjs$/ },
    handler: (code, id) => ({ code: `import '@mantine/core/styles/${basename(id).split('.')[0]}.layer.css';\n${code}`, moduleSideEffects: true }),
  },
};

const target = 'chrome100';

/** The customer's window is built by itself: files that it shared with the till would make the till's start longer. */
function customerDisplay(): Plugin {
  let outDir = '';
  return {
    name: 'customer-display',
    apply: 'build',
    configResolved: (config) => void (outDir = config.build.outDir),
    closeBundle: async () => void (await build({ configFile: false, logLevel: 'warn', plugins: [react()], build: { outDir, emptyOutDir: false, target, rolldownOptions: { input: 'customer-display.html' } } })),
  };
}

export default defineConfig({
  plugins: [react(), kitStyles, customerDisplay()],
  build: {
    outDir: 'dist/page',
    emptyOutDir: true,
    target,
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
