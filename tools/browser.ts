// Makes sure that a Chromium is there. Where the system's package tool may install one, it does; else this says which.
import { spawnSync } from 'node:child_process'
import { BROWSER_MISSING, findBrowser } from '../src/platform/main/chromium/find-browser.ts'

if (!findBrowser()) {
  const mayInstall = process.platform === 'linux' && process.getuid?.() === 0
  if (mayInstall) {
    console.log('Installing Chromium ...')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const apt = (...args: string[]) => spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'inherit'], env })
    apt('update')
    apt('install', '-y', 'chromium', 'fonts-noto-core', 'fonts-noto-cjk')
  }
  if (!findBrowser()) {
    console.error(BROWSER_MISSING)
    process.exit(1)
  }
}
