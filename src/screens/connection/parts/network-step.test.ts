/*
 * Checks in each language under `src/lang` that a network's name stands in quotes, and that
 * without a name no quotes, placeholder or space before punctuation remain.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { setLocale } from '@/base/texts'
import { networkStep } from './network-step'

const languages = readdirSync('src/lang').filter((name) => !name.includes('.'))

test.each(languages)('names the network, or leaves its place out, in %s', async (language) => {
  await setLocale(language)
  for (const isVpnOpened of [false, true]) {
    expect(networkStep('Home', isVpnOpened)).toMatch(/["“«「]Home["”»」]/)
    expect(networkStep('', isVpnOpened)).not.toMatch(/["“”«»「」\0]|\s[.,]/)
  }
})
