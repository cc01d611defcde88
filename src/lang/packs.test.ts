import { expect, test } from 'vitest'
import { LangMap } from '@/base/common/languages'

type Pack = Record<string, string>

const packs = import.meta.glob<Pack>('./*/*.json', { eager: true, import: 'default' })

test.each(LangMap.map(({ region }) => region))('%s says everything that English says', (region) => {
  for (const family of ['config', 'home']) {
    const english = packs[`./en_US/${family}.json`]!
    const pack = packs[`./${region}/${family}.json`]!
    expect(Object.keys(pack).sort()).toEqual(Object.keys(english).sort())

    const faulty = Object.entries(pack).filter(
      ([key, text]) =>
        !text ||
        text !== text.trim() ||
        /[\n\r\t<{}\u200e\u200f]|&\w+;/.test(text.replace(/\{\d\}/g, '')) ||
        String(placeholders(text)) !== String(placeholders(english[key]!)),
    )
    expect(faulty).toEqual([])
  }
  // The page of the highlights tells its two lists apart by their titles.
  const config = packs[`./${region}/config.json`]!
  expect(config['high-light-time-title']).not.toBe(config['high-light-limit-title'])
})

test('Russian keeps units, dashes and the arrows of menu paths with the word before them', () => {
  const texts = ['config', 'home'].flatMap((family) => Object.values(packs[`./ru_RU/${family}.json`]!))
  expect(texts.filter((text) => / [—>%]|[\d}] (?:[МГ]Б|секунд)/.test(text))).toEqual([])
})

function placeholders(text: string) {
  return [...new Set(text.match(/\{\d\}/g))].sort()
}
