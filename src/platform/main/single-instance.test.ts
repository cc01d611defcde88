import { mkdtempSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { becomeFirstInstance } from './single-instance'

test('one of many simultaneous starts is the first, and hears the arguments of all others', async () => {
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-'))
  writeFileSync(join(folder, 'instance.key'), 'of an earlier instance')
  const heard: string[][] = []
  const starts = Array.from({ length: 8 }, (_, at) => ['--n=拓澜 "1"', `--seq=${at}`])
  const results = await Promise.all(
    starts.map((args) => becomeFirstInstance(folder, args, (given) => heard.push(given))),
  )
  expect(results.filter(Boolean)).toHaveLength(1)
  const others = starts.filter((_, at) => !results[at])
  expect(heard.toSorted()).toEqual(others.toSorted())
})
