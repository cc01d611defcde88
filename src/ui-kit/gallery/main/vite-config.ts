/** How the gallery is built and served: an entry of its own, so that nothing of it reaches the program. */
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import type { InlineConfig } from 'vite'

export function galleryConfig(outDir?: string): InlineConfig {
  return {
    configFile: false,
    // So that the built page also opens as a file.
    base: './',
    root: fileURLToPath(new URL('..', import.meta.url)),
    resolve: { alias: { '@': fileURLToPath(new URL('../../..', import.meta.url)) } },
    plugins: [vue()],
    build: { outDir, emptyOutDir: true, chunkSizeWarningLimit: 2000 },
    server: { open: true },
    logLevel: outDir ? 'error' : 'info',
  }
}
