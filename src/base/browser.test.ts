/*
 * Checks `browserOf` on sample user agents: the last matching entry wins, and an unknown agent
 * gives a bare slash.
 */
import { expect, test } from 'vitest'
import { browserOf } from './browser'

/**
 * In lower case, as `browserOf` expects its argument.
 */
const CHROME = 'mozilla/5.0 (windows nt 10.0) applewebkit/537.36 (khtml, like gecko) chrome/129.0.1 safari/537.36'

test.each([
  [CHROME, 'chrome/129.0.1'],
  [`${CHROME} edg/129.0.2`, 'edg/129.0.2'],
  [`${CHROME} qqbrowser/11.5`, 'qqbrowser/11.5'],
  ['mozilla/5.0 (macintosh) applewebkit/605.1 version/17.4 safari/605.1', 'safari/17.4'],
  ['mozilla/5.0 (x11; linux) gecko/20100101 firefox/130.0', 'firefox/130.0'],
  ['something else', '/'],
])('%s is %s', (agent, name) => expect(browserOf(agent)).toBe(name))
