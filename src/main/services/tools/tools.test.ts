import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import { installedIn } from '@/platform/main/app-paths'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { shown } from '@/platform/main/shown'
import { RelationServiceManager } from '../mac-services'
import { exportFile, recallOfficeSoft } from './documents'
import { getSoftwarePath } from './installed-software'
import { getLiveBroadcastSoftwares, startTamberlin } from './mirroring-tools'

const folder = mkdtempSync(join(tmpdir(), 'tolvane-tools-'))
const calls = join(folder, 'calls')
/** The tools below are shell scripts. */
const isWindows = process.platform === 'win32'

/** Puts a tool in its place that notes its arguments, one a line, and then does as told. */
function install(path: string, script: string) {
  const file = join(folder, path)
  mkdirSync(join(file, '..'), { recursive: true })
  writeFileSync(file, `#!/bin/sh\nprintf '%s\\n' "$@" >> '${calls}'\n${script}\n`, { mode: 0o755 })
}
const notedCalls = () => readFileSync(calls, 'utf8').trimEnd().split('\n')

beforeAll(() => {
  installedIn(join(folder, 'app'))
  writeFileSync(calls, '')
})
afterAll(() => installedIn('dist'))

test.skipIf(isWindows)(
  'documents are opened and converted under their own name, and exit codes tell how it went',
  async () => {
    install('app/brolane_.exe', 'exit 0')
    const name = `/tmp/a "b" $(reboot) 拓.doc`
    expect(await recallOfficeSoft(name)).toEqual({ msg: 'success' })
    expect(await exportFile(name, 'x.pdf')).toEqual({ code: 0, path: 'x.pdf' })
    expect(notedCalls()).toEqual([name, name, 'x.pdf'])
    for (const program of ['/tmp/a.pdf.bat', '/tmp/a.EXE', '/tmp/a.terminal', '/tmp/a'])
      await expect(recallOfficeSoft(program)).rejects.toThrow('not opened')
    install('app/brolane_.exe', 'exit 3')
    await expect(recallOfficeSoft(name)).rejects.toThrow('file open error code:3')
  },
)

test.skipIf(isWindows)('the repair of mirroring runs only when the detector asks for it', async () => {
  const lines: string[] = []
  const log = (line: unknown) => void lines.push(String(line))
  globalThis.__log = { info: log, error: log }
  install('app/quorScreen/Tamberlin.exe', `echo repaired >> '${calls}'`)
  for (const code of [21, 22]) {
    install('app/quorScreen/quorPreDetector.exe', `exit ${code}`)
    startTamberlin()
    await expect.poll(() => lines.join()).toContain(`[Tamberlin reset and code]:${code}`)
    if (code === 21) expect(notedCalls()).not.toContain('repaired')
  }
  await expect.poll(notedCalls).toContain('repaired')
})

test('where the list tool is not installed, its stand-in answers', async () => {
  vi.stubEnv('TOLVANE_HELPER_STAND_IN', resolve('stand-ins/helper-program.ts'))
  await getLiveBroadcastSoftwares()
  vi.unstubAllEnvs()
  expect(Storage.getItem('liveBroadcastSoftwares')).toEqual(['Stand-in Studio'])
})

test.each([
  [`echo '{"LiveBroadcastSoftwares":["OBS"]}'`, ['OBS']],
  [`echo '{"LiveBroadcastSoftwares":""}'`, ''],
  [`echo '{"LiveBroadcastSoftwares":[]}'`, ''],
  ['echo no JSON', ''],
  ['exit 1', ''],
])('of the live-broadcast software, %j stores %j', async (script, stored) => {
  install('app/quorScreen/Quenwick.exe', script)
  await getLiveBroadcastSoftwares()
  expect(Storage.getItem('liveBroadcastSoftwares')).toEqual(stored)
})

test('installed software is found by its exact name', async () => {
  const icon = join(folder, 'foo.ico')
  writeFileSync(icon, '')
  const registry = (args: string[]) =>
    args.includes('/v') ? `\r\n    DisplayIcon    REG_SZ    ${icon}\r\n` : '\r\nHKLM\\Uninstall\\Foo Bar\r\n'
  const forget = answerCommand('reg', registry)
  const found: string[] = []
  await getSoftwarePath('Foo Bar', (path) => found.push(path))
  expect(found).toEqual([icon])
  const asked = getSoftwarePath('foo bar', (path) => found.push(path))
  await expect.poll(() => shown.dialogs.map(({ message }) => message)).toEqual(['The software was not found'])
  shown.dialogs[0]!.answer(0)
  await asked
  expect(found).toHaveLength(1)
  forget()
})

test('on macOS the services are started when an upgrade or a repair asked for it', async () => {
  const restore = pretend({ platform: 'darwin' })
  const services = RelationServiceManager.getInstance()
  install('Resources/uninstall/postinstall.sh', 'exit 0')
  expect(await services.startRelationService('upgrade')).toBe(-1)
  expect(await services.openMacAllService()).toBe(0)
  expect(notedCalls().at(-1)).toBe('repair')
  install('Resources/uninstall/postinstall.sh', 'exit 1')
  services.setRelaunchflags()
  await expect(services.startRelationService()).rejects.toBe(1)
  expect(services.isRelaunchflags()).toBe(false)
  restore()
})
