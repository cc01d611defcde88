import { expect, onTestFinished, test } from 'vitest'
import { putFilesOnClipboard } from './file-clipboard'
import { answerCommand } from './recorded-commands'

test('no character of a file name reaches the Windows script as code', async () => {
  let script = ''
  onTestFinished(answerCommand('powershell', (args) => (script = args.at(-1)!)))
  await putFilesOnClipboard(["C:/notes/it’s'; calc #.docx", 'C:/季度.txt'])
  expect(script).not.toContain('calc')
  const [, list = ''] = script.match(/FromBase64String\('(.*?)'\)/) ?? []
  expect(Buffer.from(list, 'base64').toString()).toBe("C:\\notes\\it’s'; calc #.docx|C:\\季度.txt")
})
