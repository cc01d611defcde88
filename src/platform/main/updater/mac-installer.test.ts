/*
 * Runs the real swap script on a folder that plays the installed application, while `ditto` and
 * `codesign` are answered by the test. A `sleep` process stands in for the running program, so a
 * test decides when it ends.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { installedIn } from '../app-paths'
import { answerCommand } from '../recorded-commands'
import { FailureKind } from './failure'
import { MacInstaller } from './mac-installer'

let root: string
let program: ChildProcess
let installer: MacInstaller
const installed = () => readFileSync(join(root, 'Applications/Tolvane.app/version'), 'utf8')

function makeApplication(folder: string, version: string) {
  mkdirSync(join(folder, 'Tolvane.app'), { recursive: true })
  // Writable by everybody, so that the mode checked after the swap can only come from the `chmod`
  // in `prepare`.
  chmodSync(join(folder, 'Tolvane.app'), 0o777)
  writeFileSync(join(folder, 'Tolvane.app/version'), version)
  return ''
}

// Windows has none of the programs that it runs.
describe.skipIf(process.platform === 'win32')('on a system with a shell', () => {
  beforeEach(() => {
    root = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
    makeApplication(join(root, 'Applications'), 'old')
    // Comes before the constructor, which works out the application's path once, from `appPaths`.
    installedIn(join(root, 'Applications/Tolvane.app/Contents/Resources'))
    // The last argument is the folder to unpack into.
    answerCommand('ditto', (args) => makeApplication(args.at(-1)!, 'new'))
    program = spawn('sleep', ['600'])
    installer = new MacInstaller(join(root, 'updates'), program.pid)
  })
  afterEach(() => {
    program.kill()
    rmSync(root, { recursive: true, force: true })
  })

  test('the new application takes the place of the old one once the program has ended', async () => {
    // Without a signature there is no requirement to compare, so `prepare` goes on.
    answerCommand('codesign', new Error('code object is not signed at all'))
    await installer.prepare('new.zip')
    expect(installed()).toBe('old')
    // The script looks for this process once a second, hence the polling below.
    program.kill()
    await expect.poll(installed).toBe('new')
    // The old application is deleted only after the new one is in place, so `Tolvane.app.old` may
    // still be there for a moment.
    await expect.poll(() => readdirSync(join(root, 'Applications'))).toEqual(['Tolvane.app'])
    // Only its owner may write to it.
    expect(statSync(join(root, 'Applications/Tolvane.app')).mode & 0o777).toBe(0o755)
  })

  test('a signed program takes no application of another signer', async () => {
    answerCommand('codesign', ([verb]) => (verb === '--display' ? 'designated => anchor apple\n' : new Error('failed')))
    await expect(installer.prepare('new.zip')).rejects.toMatchObject({ kind: FailureKind.SIGNATURE })
  })
})
