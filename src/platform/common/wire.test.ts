import { expect, test } from 'vitest'
import { decode, encode } from './wire'

test('what goes over the wire comes out the same', () => {
  const bytes = Uint8Array.from({ length: 1000 }, (_, at) => at % 256)
  const args = [undefined, null, { name: '"$(x)" 拓澜 👋', list: [1, undefined, 'a'], bytes: bytes.slice() }, bytes]
  expect(decode(encode(args))).toEqual(args)
  expect(decode(encode(undefined))).toBeUndefined()
})

test('a record from outside that looks like a mark stays what it is', () => {
  const records = [
    { $$b: 1, $b: 2, $bytes: 5, a: { $$undefined: { $error: true } } },
    JSON.parse('{"__proto__":{"$bytes":""}}'),
  ]
  expect(decode(encode(records))).toEqual(records)
})

test('an error keeps its message and code, a Buffer its bytes', () => {
  const copy = decode(
    encode([Object.assign(new Error('disk full'), { code: 'ENOSPC' }), Buffer.from('zip')]),
  ) as unknown[]
  expect(copy[0]).toBeInstanceOf(Error)
  expect(copy[0]).toMatchObject({ message: 'disk full', code: 'ENOSPC' })
  expect(copy[1]).toEqual(new Uint8Array([122, 105, 112]))
})
