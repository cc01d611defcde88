import { expect, test } from 'vitest'
import { LangMap } from '@/base/common/languages'

type Pack = Record<string, string>

const packs = import.meta.glob<Pack>('./*/*.json', { eager: true, import: 'default' })
const written = LangMap.map(({ region }) => region).filter((region) => packs[`./${region}/home.json`])

test.each(written)('%s says everything that English says', (region) => {
  for (const family of ['config', 'home']) {
    const english = packs[`./en_US/${family}.json`]!
    const pack = packs[`./${region}/${family}.json`]!
    expect(Object.keys(pack).sort()).toEqual(Object.keys(english).sort())

    const faulty = Object.entries(pack).filter(
      ([key, text]) =>
        !text ||
        text !== text.trim() ||
        /[\n\r\t<{}]|&\w+;/.test(text.replace(/\{\d\}/g, '')) ||
        String(placeholders(text)) !== String(placeholders(english[key]!)),
    )
    expect(faulty).toEqual([])
  }
  // The page of the highlights tells its two lists apart by their titles.
  const config = packs[`./${region}/config.json`]!
  expect(config['high-light-time-title']).not.toBe(config['high-light-limit-title'])
})

function placeholders(text: string) {
  return [...new Set(text.match(/\{\d\}/g))].sort()
}
