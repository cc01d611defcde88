import { beforeAll, expect, test } from 'vitest'
import { addMissingFunctions } from './missing-functions'

const MISSING: [object, string][] = [
  [window, 'requestIdleCallback'],
  [URL, 'parse'],
  [Promise, 'withResolvers'],
  [Map, 'groupBy'],
  [Object, 'groupBy'],
  [AbortSignal, 'any'],
]

beforeAll(() => {
  for (const [owner, name] of MISSING) Object.assign(owner, { [name]: undefined })
  addMissingFunctions()
})

test('an address is parsed, or null', () => {
  expect(URL.parse('b', 'https://a.example/')?.href).toBe('https://a.example/b')
  expect(URL.parse('b')).toBeNull()
})

test('a promise is settled from outside, and a callback runs when the page is idle', async () => {
  const [kept, broken] = [Promise.withResolvers<string>(), Promise.withResolvers()]
  requestIdleCallback(() => kept.resolve('idle'))
  await expect(kept.promise).resolves.toBe('idle')
  broken.reject(new Error('broken'))
  await expect(broken.promise).rejects.toThrow('broken')
})

test('items are grouped in their order', () => {
  const isEven = (n: number) => n % 2 === 0
  // A Set shows that an iterable without indexes will do. Groups stand in the order of their first
  // item: 1 is odd, so `false` comes before `true`.
  expect([...Map.groupBy(new Set([1, 2, 3]), isEven)]).toEqual([
    [false, [1, 3]],
    [true, [2]],
  ])
  // Index 0 is falsy, so 'b' goes to `first`, and 'a' and 'c' go to `later`.
  const byPlace = Object.groupBy(['b', 'a', 'c'], (_, index) => (index ? 'later' : 'first'))
  expect(byPlace).toEqual({ first: ['b'], later: ['a', 'c'] })
})

test('the first of several signals ends them all, also one that came before', () => {
  const [one, other] = [new AbortController(), new AbortController()]
  const any = AbortSignal.any([one.signal, other.signal])
  expect(any.aborted).toBe(false)
  other.abort('other')
  one.abort('one')
  // The first result keeps the reason of the earlier abort. In the second call both signals have
  // already ended, and the one listed first gives the reason.
  expect([any.reason, AbortSignal.any([other.signal, one.signal]).reason]).toEqual(['other', 'other'])
})
