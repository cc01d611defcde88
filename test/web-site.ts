/**
 * The web build in a plain browser with no main process behind it, served as `npm run web` serves it, with the cloud
 * stand-in. It is reached by a name over plain http, so that its pages are no secure context.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { launch, type BrowserContext, type Page } from 'puppeteer-core'
import { findBrowser } from '../src/platform/main/chromium/find-browser.ts'
import { startCloud } from '../stand-ins/cloud.ts'
import { hostWebBuild, SUITE } from '../tools/web-host.ts'
import { countAsOnline } from './online.ts'

const HOST = 'suite.test'
const MODULES_FILE = 'modules.js'

export type WebSite = Awaited<ReturnType<typeof startWebSite>>

/** `modules` are paths below `src` that no screen leads to. With them the site gets a build of its own. */
export async function startWebSite(modules: string[] = []) {
  const folder = mkdtempSync(join(tmpdir(), 'tolvane-web-'))
  const [cloud, browser, files] = await Promise.all([
    startCloud(),
    launch({
      executablePath: findBrowser(),
      args: ['--no-sandbox', `--host-resolver-rules=MAP ${HOST} 127.0.0.1`],
      defaultViewport: { width: 1280, height: 900 },
    }),
    modules.length ? buildWith(modules, folder) : 'dist/web',
  ])
  const server = await hostWebBuild(files, cloud.url)
  const origin = `http://${HOST}:${(server.address() as AddressInfo).port}`
  /** What the pages have thrown and not caught. */
  const errors: unknown[] = []

  return {
    cloud,
    browser,
    origin,
    errors,

    async open(path = SUITE, context: BrowserContext = browser.defaultBrowserContext()): Promise<Page> {
      const page = await context.newPage()
      page.on('pageerror', (error) => errors.push(error))
      await countAsOnline(page)
      await page.evaluateOnNewDocument(`globalThis.__portOffset = ${process.env.TOLVANE_PORT_OFFSET ?? 0}`)
      await page.goto(origin + path)
      return page
    },

    /** Makes the exports of `modules` globals of the page. They share their state with the running program. */
    reachModules: (page: Page) =>
      page.evaluate(`import('${SUITE}${MODULES_FILE}').then((exported) => void Object.assign(globalThis, exported))`),

    async stop() {
      await browser.close()
      server.close()
      await cloud.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

async function buildWith(modules: string[], folder: string): Promise<string> {
  const { build } = await import('vite')
  const [entry, outDir] = [join(folder, MODULES_FILE), join(folder, 'site')]
  writeFileSync(entry, modules.map((path) => `export * from '@/${path}'\n`).join(''))
  await build({
    configFile: 'vite.config.ts',
    mode: 'web',
    logLevel: 'warn',
    build: {
      outDir,
      rolldownOptions: {
        input: { modules: entry },
        preserveEntrySignatures: 'allow-extension',
        output: { entryFileNames: '[name].js' },
      },
    },
  })
  return outDir
}
