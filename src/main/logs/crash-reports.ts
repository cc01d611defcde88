/**
 * Sends crash dumps to the feedback service: those that an earlier run has left, and a new one when a page's process has
 * ended. One that can't be sent stays for the next start.
 */
import { openAsBlob } from 'node:fs'
import os from 'node:os'
import { storedLogin } from '@/base/common/user'
import { getAppVersion } from '@/base/common/build'
import { settings } from '@/base/common/settings'
import { reachableAddress } from '@/platform/main/cloud-address'
import { crashDumps, removeDump } from '@/platform/main/crash-dumps'
import { isWindows } from '@/platform/main/facts'
import { windowsOpened } from '@/platform/main/windows'

const NO_ACCOUNT = 'vistor'

/** Called once at the start. Reports name the account that was logged in then. */
export function registerCrashReporter() {
  const fields = {
    productName: 'quor-collection-app',
    companyName: 'quor',
    version: getAppVersion(),
    openid: storedLogin()?.openId ?? NO_ACCOUNT,
    user: `${os.userInfo().username}@${os.hostname()}`,
    platformType: isWindows() ? '1' : '2',
  }
  let sending = Promise.resolve()
  const sendAll = () => {
    sending = sending.then(() => sendDumps(fields)).catch((error) => __log.error('crash reports: ', error))
  }
  sendAll()
  windowsOpened.on('opened', ({ page }) => page.on('gone', sendAll))
}

async function sendDumps(fields: Record<string, string>) {
  for (const dump of await crashDumps()) {
    const form = new FormData()
    for (const [name, value] of Object.entries(fields)) form.append(name, value)
    form.append('upload_file_minidump', await openAsBlob(dump), 'crash.dmp')
    const { ok, status } = await fetch(reachableAddress(settings.crashDumpUrl), { method: 'POST', body: form })
    if (!ok) throw new Error(`the server answered ${status}`)
    await removeDump(dump)
    __log.info(`A crash report was sent: ${dump}`)
  }
}
