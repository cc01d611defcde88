import { expect, test } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { UserError } from '@/platform/main/user-error'
import { explain } from './texts'

test("a failed start is explained in the system's language", async () => {
  pretend({ platform: 'darwin' })
  answerCommand('defaults', 'AppleLanguages =     (\n        "zh-Hans-CN"\n    );')
  expect(await explain(new UserError('full', 'data-disk-full', '/a/$&'))).toBe('拓澜数据文件夹所在的磁盘已满：/a/$&')
  expect(await explain(new Error('Another reason'))).toBe('Another reason')
})
