import { expect, test } from 'vitest'
import { isNamedIn } from './named-files'

test.each([
  ['a\u00A0b`c.png', 'a&nbsp;b&#96;c.png', true],
  ['a\uFEFFb\rc.png', 'ab\nc.png', true],
  [`"1" & '2'.png`, '&quot;1&#x22; &amp; &apos;2&#39;.png', true],
  ['&lt;😀.png', '&amp;lt;&#128512;.png', true],
  // The editor saves these as "a–b" and "��". If they counted as the name, the file would go with it.
  ['a\x96b.png', 'a&#150;b.png', false],
  ['😀.png', '&#55357;&#56832;.png', false],
  ['ab.png', 'a&nbsp;b.png &#9999999;', false],
])('whether %j is the file %j: %s', (name, written, isNamed) => {
  expect(isNamedIn(`<qnote-image filename="${written}"></qnote-image>`)({ name })).toBe(isNamed)
})
