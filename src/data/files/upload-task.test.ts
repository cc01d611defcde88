import { expect, test } from 'vitest'
import { newTask } from './upload-task'

test.each([
  ['a:b?.JPG', 'ab.JPG', 1, 'image/jpeg'],
  ['<|>', '-', 99, ''],
  ['..txt', '-.txt', 3, 'text/plain'],
  ['RECD_1.mp4', 'RECD_1.mp4.mp3', 99, 'audio/mpeg'],
])('%s is queued as %s', (name, fileName, metaType, mimeType) => {
  expect(newTask(new File([], name), 0)).toMatchObject({ fileName, metaType, mimeType })
})
