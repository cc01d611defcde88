import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const alias = { '@': at('src') }
const nodeTests = ['src/**/{main,common}/**/*.test.ts', 'tools/**/*.test.ts', 'stand-ins/**/*.test.ts']

/** Generous limits for busy computers. They cost nothing, since a passing test doesn't wait them out. */
const patience = {
  setupFiles: at('tools/test-setup.ts'),
  testTimeout: 180_000,
  hookTimeout: 180_000,
  expect: { poll: { timeout: 30_000 } },
}

// Tests stand beside the file they test and run where it runs; those in test/ start the whole program.
export default defineConfig({
  test: {
    projects: [
      {
        resolve: { alias },
        test: { ...patience, name: 'main', include: nodeTests, environment: 'node' },
      },
      {
        resolve: { alias },
        plugins: [vue()],
        test: {
          ...patience,
          name: 'pages',
          include: ['src/**/*.test.ts'],
          exclude: nodeTests,
          environment: 'happy-dom',
          server: { deps: { inline: ['element-plus'] } },
        },
      },
      {
        resolve: { alias },
        test: {
          ...patience,
          name: 'program',
          include: ['test/**/*.test.ts'],
          environment: 'node',
          setupFiles: [at('test/own-ports.ts'), patience.setupFiles],
        },
      },
    ],
  },
})
