// `npm run package`: makes the Windows installer and the macOS archives in release/, and tries out what they hold.
// With `--check`, for CI, it doesn't compress or keep them, and leaves out one whose tools can't be had at the moment.
import { mkdtempSync, rmSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import './build.ts'
import { Unavailable } from './package/outside.ts'
import { MACS } from './package/product.ts'

// These read the build when they are loaded.
const { packWindows } = await import('./package/windows.ts')
const { packMac } = await import('./package/mac.ts')
const { tryAssembly } = await import('./package/trial.ts')

const OUTPUT = 'release'

const isCheck = process.argv.includes('--check')
const work = mkdtempSync(join(os.tmpdir(), 'tolvane-package-'))
const output = isCheck ? join(work, OUTPUT) : OUTPUT
rmSync(output, { recursive: true, force: true })

async function step(name: string, make: () => Promise<string>) {
  try {
    console.log(`${name}: ${await make()}`)
  } catch (error) {
    const isLeftOut = isCheck && error instanceof Unavailable
    console.error(`${name} ${isLeftOut ? 'was left out' : 'failed'}: ${(error as Error).message}`)
    if (!isLeftOut) process.exitCode = 1
  }
}

const job = (name: string) => ({ work: join(work, name), output, isQuick: isCheck })
await Promise.all([
  step('Windows', () => packWindows(job('windows'))),
  ...MACS.map((target) => step(`macOS ${target.cpu}`, () => packMac(job(target.cpu), target))),
])
// On its own, so that a slow machine doesn't make the phone's answers late.
await step('Trial', tryAssembly)
rmSync(work, { recursive: true, force: true })
