import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { usedVariables } from './tools/used-variables.mjs';

export default defineConfig({
  root: fileURLToPath(new URL('page', import.meta.url)),
  plugins: [react(), tailwindcss(), usedVariables()],
  build: {
    outDir: fileURLToPath(new URL('dist/page', import.meta.url)),
    emptyOutDir: true,
    // Files stay files: a content security policy need not allow data addresses for them.
    assetsInlineLimit: 0,
    license: { fileName: 'licenses.md' },
    // In kB: that of the code editor, which is only loaded when code is first shown.
    chunkSizeWarningLimit: 3200,
    rolldownOptions: {
      onLog(level, log, handle) {
        // A package tells a compiler that isn't used here to leave it alone.
        const isForCompiler =
          log.code === 'MODULE_LEVEL_DIRECTIVE' && log.message.includes('"use no memo"');
        if (!isForCompiler) handle(level, log);
      },
    },
  },
});
