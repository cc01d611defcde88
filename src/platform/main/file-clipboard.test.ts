/*
 * Runs the Linux copy against small shell scripts that stand in for the clipboard tool, in a
 * folder that is the whole PATH during the test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, describe, expect, test, vi } from 'vitest'
import { putFilesOnClipboard } from './file-clipboard'

const tools = mkdtempSync(join(tmpdir(), 'clipboard-'))
const install = (name: string, script: string) =>
  writeFileSync(join(tools, name), `#!/bin/sh\n${script}`, { mode: 0o755 })

afterEach(() => vi.unstubAllEnvs())
afterAll(() => rmSync(tools, { recursive: true }))

describe.runIf(process.platform === 'linux')('on Linux', () => {
  test('a copy fails without a working clipboard tool, and hands the files to one that is there', async () => {
    // Should WAYLAND_DISPLAY be set, the missing `wl-copy` only leads on to `xclip`.
    vi.stubEnv('PATH', tools)
    const copy = () => putFilesOnClipboard(['/notes/a #1.docx', '/季.txt'])
    await expect(copy()).rejects.toThrow('ENOENT')
    install('xclip', 'exit 1')
    await expect(copy()).rejects.toThrow('ended with 1')
    // `$0` is the script's own path, so the list lands beside it. `cat` needs its full path, as
    // PATH holds only this folder.
    install('xclip', '/bin/cat > "$0.input"')
    await copy()
    expect(readFileSync(join(tools, 'xclip.input'), 'utf8')).toBe(
      'file:///notes/a%20%231.docx\r\nfile:///%E5%AD%A3.txt\r\n',
    )
  })
})
