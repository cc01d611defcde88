/** Finds the Firefox for the tests of the editor and of the web build. */
import { existsSync } from 'node:fs'

export const findFirefox = () => ['/usr/bin/firefox-esr', '/usr/bin/firefox'].find(existsSync)
