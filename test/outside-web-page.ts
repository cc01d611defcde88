/**
 * The calendar's settings and its outside calendars of the web build, in a plain browser before the cloud stand-in. They
 * are bundled by themselves, so that tests and the bench can also play the calendar's views.
 */
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { launch } from 'puppeteer-core'
import { build } from 'vite'
import { findBrowser } from '../src/platform/main/chromium/find-browser.ts'
import { startCloud } from '../stand-ins/cloud.ts'
import { hostWebBuild, SUITE } from '../tools/web-host.ts'
import { countAsOnline } from './online.ts'

/**
 * The user is set before anything is mounted or opened. The globals come last, after the calendars
 * have opened, so that their presence tells that the page is ready; `visit` waits for just that.
 * With an auth code in hand, the page mounts nothing and sets no globals.
 */
const ENTRY = `
  import { uiKitRegistration } from '@/ui-kit/registration'
  import { createApp, h, ref } from 'vue'
  import { eventBus } from '@/base/event-bus'
  import { calendarCache } from '@/calendar/cache/calendar-cache'
  import { caldavData } from '@/calendar/outside/caldav-data'
  import { openOutsideCalendars } from '@/calendar/outside/start'
  import { caldavDB } from '@/calendar/outside/store/caldav-db'
  import Calendar from '@/screens/settings/calendar/Calendar.vue'
  import { getAuthCode } from '@/shell/start/auth-code'
  import { useCommonStore } from '@/state/common-store'
  import ConfirmDialog from '@/ui-kit/dialogs/ConfirmDialog.vue'

  if (!getAuthCode()) {
    useCommonStore().userInfo.openId = new URLSearchParams(location.search).get('user')
    const route = ref('account-index')
    eventBus.on('switchPage', ({ key }) => (route.value = key))
    const app = createApp(() => [h(Calendar, { currentRoute: route.value }), h(ConfirmDialog)])
    uiKitRegistration(app)
    app.mount('#app')
    await openOutsideCalendars()
    const clientOf = (source) => [...caldavData.syncList.list.values()].find(({ account }) => account.source === source)
    Object.assign(globalThis, { calendarCache, caldavData, caldavDB, eventBus, clientOf })
  }`

/**
 * Must be called from the project's root. Each call makes its own build, servers and browser,
 * which last until the caller runs `stop`.
 */
export async function openOutsideWebPage() {
  const folder = mkdtempSync(join(tmpdir(), 'outside-web-'))
  const outDir = join(folder, 'site')
  writeFileSync(
    join(folder, 'index.html'),
    '<meta charset="utf-8"><div id="app"></div><script type="module" src="./entry.js"></script>',
  )
  writeFileSync(join(folder, 'entry.js'), ENTRY)
  // Lets the entry's package imports resolve from the temporary folder. A junction needs no
  // special rights on Windows; other systems ignore the type.
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'), 'junction')
  const { default: config } = await import('../vite.config.ts')
  // The usual settings are taken over by hand, hence `configFile: false` below. The `build` block
  // there replaces the usual one as a whole instead of being merged with it.
  const usual = config({ mode: 'web', command: 'build' })
  await build({
    ...usual,
    configFile: false,
    root: folder,
    logLevel: 'warn',
    build: { outDir, chunkSizeWarningLimit: Infinity, rolldownOptions: { checks: { pluginTimings: false } } },
  })

  // Started before the site, which needs its address.
  const cloud = await startCloud()
  const site = await hostWebBuild(outDir, cloud.url)
  // A debugger that watches the network has the page copy every reply, which the bench would count.
  const browser = await launch({ executablePath: findBrowser(), args: ['--no-sandbox'], networkEnabled: false })
  const page = await browser.newPage()
  // This and the time zone are set before the first visit, so they hold from the first load on.
  await countAsOnline(page)
  await page.emulateTimezone('Asia/Shanghai')

  // Loads the page afresh for a user, whose name goes into the address as it is and so must need
  // no encoding.
  async function visit(user: string) {
    await page.goto(`http://127.0.0.1:${(site.address() as AddressInfo).port}${SUITE}?user=${user}`)
    await page.waitForFunction('globalThis.clientOf')
  }
  await visit('ann')

  return {
    browser,
    page,
    cloud,
    visit,
    /** Runs the body of an async function in the page. */
    run: <T = unknown>(body: string) => page.evaluate(`(async () => { ${body} })()`) as Promise<T>,
    // The browser goes first, which ends its connections to both servers. The folder goes last, as
    // the site is served from it; removing it takes away the link to `node_modules`, not the
    // packages.
    async stop() {
      await browser.close()
      site.close()
      await cloud.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
