/*
 * Starts several instances against one temporary data folder, within this process and from a child
 * process, and checks who gets the lock and who hands over arguments. Each case has its own
 * folder, so that no lock held by an earlier case gets in the way.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { becomeFirstInstance } from './single-instance'

test('one of many simultaneous starts is the first, and hears the arguments of all others', async () => {
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-'))
  // Nobody listens at this left-over address, so a start that reads it fails to connect and tries
  // again.
  writeFileSync(join(folder, 'instance.key'), JSON.stringify({ address: '\0gone', key: 'of an earlier instance' }))
  const heard: string[][] = []
  const starts = Array.from({ length: 8 }, (_, at) => ['--n=拓澜 "1"', `--seq=${at}`])
  // `push` returns the new length, so the callback answers true: the arguments are taken.
  const results = await Promise.all(
    starts.map((args) => becomeFirstInstance(folder, args, (given) => heard.push(given) > 0)),
  )
  expect(results.filter(Boolean)).toHaveLength(1)
  const others = starts.filter((_, at) => !results[at])
  // The order of arrival is open, so both sides are sorted.
  expect(heard.toSorted()).toEqual(others.toSorted())
})

test.each([
  ['instance.lock', 'rubbish'],
  ['instance.lock', undefined],
  ['instance.lock-journal', undefined],
  ['instance.key', undefined],
])('%s is replaced when it holds %j (undefined: it is a folder)', async (name, content) => {
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-'))
  if (content) writeFileSync(join(folder, name), content)
  else mkdirSync(join(folder, name, 'inner'), { recursive: true })
  expect(await becomeFirstInstance(folder, [], () => true)).toBe(true)
  expect(await becomeFirstInstance(folder, [], () => true)).toBe(false)
})

test('a start that meets an instance on its way out takes its place', async () => {
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-'))
  const ending = spawn(process.execPath, ['-e', ENDING_INSTANCE, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  const exited = once(ending, 'exit')
  // The child prints this once it has the lock, which can be before its key file is written; hence
  // the poll.
  await once(ending.stdout, 'data')
  const door = () => readFileSync(join(folder, 'instance.key'), 'utf8')
  await expect.poll(door).toContain('address')
  const before = JSON.parse(door())
  expect(await becomeFirstInstance(folder, [], () => true)).toBe(true)
  expect(await exited).toEqual([0, null])
  // Nobody can wait there for the next start.
  await expect.poll(door).not.toContain(before.address.slice(1))
})

/** Runs from source: it takes no more arguments, and is gone half a second later. */
const ENDING_INSTANCE = `
  import(${JSON.stringify(new URL('single-instance.ts', import.meta.url).href)}).then(async ({ becomeFirstInstance }) => {
    await becomeFirstInstance(process.argv[1], [], () => false)
    console.log('listens')
    setTimeout(() => process.exit(), 500)
  })`
