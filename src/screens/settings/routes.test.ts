/*
 * Checks, on a small tree, that a route leads from the top ancestor down to the node with the
 * entry's key, and that an unknown or absent key gives an empty route.
 */
import { expect, test } from 'vitest'
import { getRouterFullPath, recursionRouter } from './routes'

const tree = [
  { name: 'A', key: 'a', children: [{ name: 'B', key: 'b' }] },
  { name: 'C', key: 'c', children: [{ name: 'D', key: 'd', children: [{ name: 'E', key: 'e' }] }] },
]

test.each([
  [{ name: 'Own', key: 'e' }, 'C D Own', 'c/d/e'],
  [{ name: 'Own', key: 'a' }, 'Own', 'a'],
  [{ name: 'Own', key: 'nowhere' }, '', ''],
  [{}, '', ''],
])('the route of %o ends with its own name', (entry, names, path) => {
  const route = recursionRouter(tree, entry)
  expect(route.map(({ name }) => name).join(' ')).toBe(names)
  expect(getRouterFullPath(route)).toBe(path)
})
