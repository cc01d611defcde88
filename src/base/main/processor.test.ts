import { afterEach, expect, test } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { getArchModule } from './processor'

let forget = () => {}
afterEach(() => forget())

test.each([
  ['win32', 'wmic', 'Architecture\r\r\n12\r\r\n', 'arm64'],
  ['win32', 'wmic', 'Architecture\r\r\n9\r\r\n', 'x64'],
  ['win32', 'wmic', '', null],
  ['win32', 'wmic', new Error('not found'), null],
  ['darwin', 'uname', 'Darwin Kernel RELEASE_ARM64_T6000', 'arm64'],
] as const)('on %s, %s with %j means %s', async (platform, command, output, name) => {
  const restore = [pretend({ platform, arch: 'x64' }), answerCommand(command, output)]
  forget = () => restore.forEach((undo) => undo())
  expect(await getArchModule()).toBe(name)
})
