// Makes sure that a Chromium is there: installs one where the system allows it, and otherwise says which is needed.
import { BROWSER_MISSING, findBrowser } from '../src/platform/main/chromium/find-browser.ts'
import { installWhereAllowed } from './system-packages.ts'

if (!findBrowser()) {
  installWhereAllowed('Chromium', 'chromium', 'fonts-noto-core', 'fonts-noto-cjk')
  if (!findBrowser()) {
    console.error(BROWSER_MISSING)
    process.exit(1)
  }
}
