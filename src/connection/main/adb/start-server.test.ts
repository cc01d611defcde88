import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startAdbServer } from './start-server'

test.skipIf(process.platform === 'win32')(
  'without an adb of its own the program starts the installed one',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'adb-'))
    writeFileSync(join(folder, 'adb'), `#!/bin/sh\necho "$@" > "${folder}/called"`, { mode: 0o755 })
    vi.stubEnv('PATH', folder)
    await startAdbServer(5555).finally(vi.unstubAllEnvs)
    expect(readFileSync(join(folder, 'called'), 'utf8')).toBe('-P 5555 start-server\n')
  },
)
