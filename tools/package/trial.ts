// Proves that what is packed runs: the same assembly with this system's Node, in a folder far from the repository,
// loads every package that it imports, starts, and connects a phone.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import os from 'node:os'
import { delimiter, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { assemble, imports, nodeName, writeLauncher } from './assemble.ts'
import { run } from './outside.ts'
import { THIS_SYSTEM } from './product.ts'

const CONNECT_MS = 120_000
/** Keeps the trial away from a Tolvane that is running, and from the tests' ports. */
const PORT_OFFSET = '15'

export async function tryAssembly() {
  const root = await mkdtemp(join(os.tmpdir(), 'tolvane trial '))
  const folder = join(root, 'program')
  try {
    await assemble(folder, THIS_SYSTEM)
    await writeLauncher(join(folder, 'tolvane'))
    await loadPackages(folder)
    await connectPhone(folder, join(root, 'data'))
  } finally {
    await rm(root, { recursive: true, force: true, maxRetries: 5 })
  }
  return 'The packed program starts and connects a phone.'
}

/** The start alone wouldn't notice a package that a feature loads on first use. */
function loadPackages(cwd: string) {
  const script = imports.imported.map((specifier) => `await import(${JSON.stringify(specifier)})`).join('\n')
  return run(join(cwd, nodeName(THIS_SYSTEM)), ['--input-type=module', '--eval', script], { cwd })
}

async function connectPhone(folder: string, data: string) {
  // The table of ports reads the offset when it is loaded.
  process.env.TOLVANE_PORT_OFFSET = PORT_OFFSET
  const { PORTS } = await import('../../src/base/common/ports.ts')
  const { startPhone } = await import('../../stand-ins/phone.ts')
  const phone = await startPhone({ host: '127.0.0.1', port: PORTS.phoneConnection })

  const PATH = resolve('test/no-adb') + delimiter + process.env.PATH
  const [command, ...args] = process.platform === 'win32' ? ['node.exe', 'main/index.js'] : ['tolvane']
  const program = spawn(join(folder, command), [...args, '--h=127.0.0.1', '--n=T1'], {
    cwd: folder,
    env: { ...process.env, PATH, TOLVANE_DATA: data, DISPLAY: '', WAYLAND_DISPLAY: '' },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  const ended = once(program, 'exit')
  try {
    const deadline = Date.now() + CONNECT_MS
    // The program introduces itself as soon as the connection stands.
    while (!phone.frames.some((frame) => frame.startsWith('PC_CONFIG'))) {
      if (program.exitCode !== null) throw new Error(`The packed program ended with code ${program.exitCode}`)
      if (Date.now() > deadline) throw new Error('The packed program did not connect the phone')
      await wait(100)
    }
  } finally {
    program.kill()
    await Promise.all([ended, phone.close()])
  }
}
