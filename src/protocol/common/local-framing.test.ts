/*
 * Checks the framing helpers as pure functions: a round trip through writer and reader, then how
 * damaged lengths, ignored lengths and bare JSON values are read.
 */
import { expect, test } from 'vitest'
import { frame, IsJson, readFrame, readFrameRaw, readFrameSplit, readFrameStrictly } from './local-framing'

test('a frame counts UTF-16 units and is read back by them', () => {
  const payload = '{"name":"手机 📱"}'
  // The emoji is a surrogate pair and counts twice, which makes 16; in UTF-8 the payload takes 22
  // bytes.
  expect(frame(payload)).toBe(`16#${payload}`)
  expect(readFrame(frame(payload))).toBe(payload)
})

// `parseInt` skips the leading space and stops at "x", so " 3x" means 3.
test.each([
  ['5#hello world', 'hello'],
  ['12#abc', 'abc'],
  [' 3x#abcd', 'abc'],
  ['#abc', ''],
  ['-1#abc', ''],
  ['abc', ''],
  ['', ''],
])('%j holds %j', (text, payload) => {
  expect(readFrame(text)).toBe(payload)
  if (!payload) expect(() => readFrameStrictly(text)).toThrow(`Bad data: ${text}`)
})

test('the two other readings ignore the length', () => {
  expect(readFrameRaw('1#{"a":"#"}')).toBe('{"a":"#"}')
  expect(readFrameRaw('{}')).toBe('{}')
  expect(readFrameSplit('1#{}#more')).toBe('{}')
  expect(readFrameSplit('{}')).toBe('')
})

test('only records, lists and null count as JSON', () => {
  expect(['{}', '[]', 'null', '5', '"a"', '', '{'].map(IsJson)).toEqual([true, true, true, false, false, false, false])
})
