import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { contentPolicy } from './tools/content-policy.ts'
import { layerOrder } from './tools/layer-order.ts'
import { preloadModules, startChunks } from './tools/start-chunks.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

const input = {
  main: at('src/shell/pages/index.html'),
  notification: at('src/shell/pages/notification/index.html'),
  editor: at('src/shell/pages/editor/index.html'),
}

/** What the main window loads before its first screen is complete. */
const stages = {
  page: [input.main],
  devices: ['src/connection/receivers/receive-connection-requests.ts', 'src/mirror/device-channels.ts'].map(at),
  home: ['center/DeviceInterconnectContainer.vue', 'home/ConnectionHome.vue'].map((view) =>
    at(`src/screens/connection/${view}`),
  ),
}

/** For the web build. It brings the functions that they lack: `src/shell/start/missing-functions.ts`. */
const OLDEST_BROWSERS = ['chrome140', 'firefox153', 'safari17']

/** The window pages. `tools/build.ts` builds them together with the main process. */
export default defineConfig(({ mode }) => ({
  root: at('src/shell/pages'),
  // The web build is served from any folder of a site.
  base: mode === 'web' ? './' : '/',
  publicDir: at('static'),
  resolve: {
    alias: {
      '@': at('src'),
      path: at('src/base/browser-path.ts'),
      // Its package looks for it beside the bundle, one folder too deep.
      'MediaInfoModule.wasm': at('node_modules/mediainfo.js/dist/MediaInfoModule.wasm'),
    },
  },
  define: { __IS_WEB__: mode === 'web', __HOST_ENV__: JSON.stringify(process.env.HOST_ENV ?? '') },
  plugins: [
    vue(),
    contentPolicy(),
    layerOrder(at('src/ui-kit/styles.css')),
    preloadModules(input.main, [...stages.devices, ...stages.home]),
  ],
  build: {
    outDir: at(mode === 'web' ? 'dist/web' : 'dist/pages'),
    emptyOutDir: true,
    target: mode === 'web' ? OLDEST_BROWSERS : 'chrome140',
    modulePreload: { polyfill: false },
    reportCompressedSize: false,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      checks: { pluginTimings: false },
      // The video muxer imports Node's streams, and uses them only in Node.
      onLog: (level, log, report) => void (/"stream".*jmuxer/.test(log.message) || report(level, log)),
      input,
      output: { codeSplitting: { groups: [startChunks({ stages, others: [input.notification, input.editor] })] } },
    },
  },
}))
