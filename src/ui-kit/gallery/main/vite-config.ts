/** How the gallery is built and served: an entry of its own, so that nothing of it reaches the program. */
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export default defineConfig({
  // So that the built page also opens as a file.
  base: './',
  root: at('..'),
  resolve: { alias: { '@': at('../../..') } },
  plugins: [vue()],
  build: { outDir: at('../../../../dist/gallery'), emptyOutDir: true, chunkSizeWarningLimit: 2000 },
  server: { open: true },
})
