import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

let program: Program
afterEach(() => program?.stop())

const runs = (text: string) => execFileSync('ps', ['-Ao', 'args'], { encoding: 'utf8' }).includes(text)

test.each(['SIGTERM', 'SIGKILL'] as const)('helper programs end with the program, also by %s', async (signal) => {
  program = await Program.start({ env: { TOLVANE_HELPER_STAND_IN: resolve('stand-ins/helper-program.ts') } })
  const appHashId = `test-${signal}-${process.pid}`
  const packet = { appHashId, type: 'OPEN', payload: { appName: 'EXAMPLE', params: {} } }
  await program.page.evaluate(
    (text) => (globalThis as never as { __shellLink: { post(text: string): void } }).__shellLink.post(text),
    JSON.stringify({ channel: 'APP_PROCESS_COMMUNICATION', args: [packet] }),
  )
  await program.logged(`addWs: moduleName=EXAMPLE appHashId=${appHashId}`)
  expect(runs(appHashId)).toBe(true)
  program.child.kill(signal)
  await program.exited
  await until(() => !runs(appHashId), 'the end of the helper program')
})
