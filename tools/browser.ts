// Makes sure that a Chromium is there. Where the system's package tool may install one, it does; else this says which.
import { BROWSER_MISSING, findBrowser } from '../src/platform/main/chromium/find-browser.ts'
import { installWhereAllowed } from './system-packages.ts'

if (!findBrowser()) {
  installWhereAllowed('Chromium', 'chromium', 'fonts-noto-core', 'fonts-noto-cjk')
  if (!findBrowser()) {
    console.error(BROWSER_MISSING)
    process.exit(1)
  }
}
