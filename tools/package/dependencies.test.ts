import { expect, test } from 'vitest'
import { withDependencies, type Lock } from './dependencies.ts'
import { WINDOWS } from './product.ts'

const version = '1.0.0'
const lock: Lock = {
  'node_modules/a': { version, dependencies: { b: '2' }, optionalDependencies: { 'a-win': '1', 'a-mac': '1' } },
  'node_modules/a/node_modules/b': { version, dependencies: { c: '1' } },
  'node_modules/a-win': { version, os: ['win32'], cpu: ['x64'] },
  'node_modules/a-mac': { version, os: ['darwin'] },
  'node_modules/b': { version },
  'node_modules/c': { version, dependencies: { a: '1' } },
  'node_modules/tester': { version, dev: true },
}

test('a package brings the versions that Node would find, and the binaries of its system only', () => {
  const places = withDependencies(['a'], lock, WINDOWS).map((place) => place.replaceAll('node_modules/', ''))
  expect(places).toEqual(['a', 'a/b', 'c', 'a-win'])
})

test.each(['tester', 'unknown'])('a program that imports %s is not packed', (name) => {
  expect(() => withDependencies([name], lock, WINDOWS)).toThrow(name)
})
