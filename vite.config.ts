import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  plugins: [react()],
  build: {
    outDir: 'dist/page',
    emptyOutDir: true,
    target: 'chrome100',
    chunkSizeWarningLimit: 2000,
    // The trace of what a user did names dialogs by their components.
    rolldownOptions: { output: { keepNames: true } },
  },
});
