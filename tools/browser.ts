// Makes sure that a Chromium is there. Where the system's package tool may install one, it does; else this says which.
import { spawnSync } from 'node:child_process'
import { findBrowser } from '../src/platform/main/chromium/find-browser.ts'

if (!findBrowser()) {
  const mayInstall = process.platform === 'linux' && process.getuid?.() === 0
  if (mayInstall) {
    console.log('Installing Chromium ...')
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'] as const,
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    spawnSync('apt-get', ['update'], { ...options, stdio: [...options.stdio] })
    spawnSync('apt-get', ['install', '-y', 'chromium', 'fonts-noto-core', 'fonts-noto-cjk'], {
      ...options,
      stdio: [...options.stdio],
    })
  }
  if (!findBrowser()) {
    console.error(
      'Tolvane shows its windows with Chromium, and none was found. Install Chromium, Chrome or Edge, or set TOLVANE_BROWSER to its program.',
    )
    process.exit(1)
  }
}
