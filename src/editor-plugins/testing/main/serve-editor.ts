/** Builds the page of the editor's tests, serves it and starts a browser for it. The bench uses it too. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { launch, type LaunchOptions } from 'puppeteer-core'
import { build, preview, type InlineConfig } from 'vite'
import { findFirefox } from '../../../../test/firefox.ts'
import { findBrowser } from '../../../platform/main/chromium/find-browser.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

const BROWSERS = {
  Chromium: () => ({
    executablePath: findBrowser(),
    args: ['--no-sandbox', '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  }),
  Firefox: () => ({
    browser: 'firefox',
    executablePath: findFirefox(),
    // Else it asks before a page reads the clipboard.
    extraPrefsFirefox: { 'dom.events.testing.asyncClipboard': true },
  }),
} satisfies Record<string, () => LaunchOptions>

export type BrowserName = keyof typeof BROWSERS

export async function serveEditor(name: BrowserName = 'Chromium') {
  const outDir = await mkdtemp(join(tmpdir(), 'editor-'))
  const config: InlineConfig = {
    configFile: false,
    root: at('..'),
    resolve: { alias: { '@': at('../../..') } },
    define: { __IS_WEB__: false },
    build: {
      outDir,
      emptyOutDir: true,
      minify: false,
      target: 'chrome140',
      reportCompressedSize: false,
      rolldownOptions: { input: [at('../index.html'), at('../bare.html')] },
    },
    // The clipboard and the microphone need a secure context, which a page on this computer is.
    preview: { host: '127.0.0.1', port: 0 },
    logLevel: 'error',
  }
  await build(config)
  const server = await preview(config)
  const address = server.resolvedUrls!.local[0]!
  const browser = await launch({ ...BROWSERS[name](), defaultViewport: { width: 1000, height: 850 } })
  if (name === 'Chromium')
    await browser.defaultBrowserContext().overridePermissions(address, ['clipboard-read', 'clipboard-sanitized-write'])

  async function close() {
    await browser.close()
    await server.close()
    await rm(outDir, { recursive: true, force: true })
  }
  return { browser, address, close }
}
