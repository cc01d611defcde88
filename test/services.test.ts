import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { PORTS } from '../src/base/common/ports'
import { startHelper } from '../stand-ins/helper-program'
import { startSyncService } from '../stand-ins/sync-service'
import { Program, until } from './program'

let program: Program
afterEach(() => program?.stop())

test('an outside program registers as the example helper, is listed and called, and calls back', async () => {
  program = await Program.start()
  // A refused connection gives false, since a rejection would end the wait at once.
  const isServed = () =>
    fetch(`http://127.0.0.1:${PORTS.localServer}/checkServerStatus`).then(
      ({ ok }) => ok,
      () => false,
    )
  await until(isServed, 'the local server')
  const helper = await startHelper({ path: '/example', hashId: 'example' })
  // Returns a function, because `until` has to look at the growing list of frames again and again.
  const heard = (text: string) => () => helper.frames.some((frame) => frame.includes(text))
  await until(heard('example$-$example'), 'the list of helpers')
  await until(heard('"name":"sayHello"'), 'the call of the page')
  expect(await helper.call('sayHello', '{"name":"page"}')).toBe('Hello page')
  // The message means "the device does not exist": an unknown device gives an answer, not a failed
  // call.
  expect(await helper.call('ble_connectDevice', 'nobody')).toEqual({ code: -1, msg: '设备不存在' })
  helper.close()
  await program.logged('appHashId=example onclose')
})

test('the sync service is told how often to look for changes, from the first screen on and at the quit', async () => {
  // Started before the program, so that its first commands find a listener.
  const service = await startSyncService(PORTS.syncService)
  onTestFinished(() => service.stop())
  // Collects the values of all such commands in order of arrival. The last four are thus the
  // newest: 1 while the program runs, 2 after the quit.
  const rates = () =>
    service.commands.flatMap(({ msg }) =>
      msg.cmd === 'MODIFY_LOOP_TIME' ? Object.values(JSON.parse(msg.exdata!)) : [],
    )
  program = await Program.start()
  await until(() => rates().length, 'the first rates')
  expect(rates().slice(-4)).toEqual([1, 1, 1, 1])
  await until(() => program.shown('tray'), 'the tray icon')
  await program.shown('tray', 'menu', 1, 'click')
  await program.exited
  expect(rates().slice(-4)).toEqual([2, 2, 2, 2])
})

const runs = (text: string) => execFileSync('ps', ['-Ao', 'args'], { encoding: 'utf8' }).includes(text)

test.each(['SIGTERM', 'SIGKILL'] as const)('helper programs end with the program, also by %s', async (signal) => {
  program = await Program.start({ env: { TOLVANE_HELPER_STAND_IN: resolve('stand-ins/helper-program.ts') } })
  // The process id sets this run's helper apart, since `runs` searches the command lines of all
  // processes on the computer.
  const appHashId = `test-${signal}-${process.pid}`
  const packet = { appHashId, type: 'OPEN', payload: { appName: 'EXAMPLE', params: {} } }
  await program.page.evaluate(
    (text) => (globalThis as never as { __shellLink: { post(text: string): void } }).__shellLink.post(text),
    JSON.stringify({ channel: 'APP_PROCESS_COMMUNICATION', args: [packet] }),
  )
  // The helper has connected by now, so its command line must be listed; without that check the
  // wait for its end would prove nothing.
  await program.logged(`addWs: moduleName=EXAMPLE appHashId=${appHashId}`)
  expect(runs(appHashId)).toBe(true)
  program.child.kill(signal)
  await program.exited
  // The helper may outlive the program by a moment, so its end is waited for.
  await until(() => !runs(appHashId), 'the end of the helper program')
})
