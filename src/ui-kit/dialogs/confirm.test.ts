/*
 * Opens two questions in a row on the shared `$confirm` and records which callback hears which
 * key.
 */
import { expect, test } from 'vitest'
import { $confirm, request } from './confirm'

test('each question gets one answer, also when the next one takes its place', () => {
  const answers: string[] = []
  $confirm.open({ title: 'First' }, (key) => answers.push(`first: ${key}`))
  $confirm.open({ title: 'Second' }, (key) => answers.push(`second: ${key}`))
  expect(request.value.title).toBe('Second')
  $confirm.confirm('confirm')
  // The first call has used up the answer, so this one reaches nobody.
  $confirm.confirm('confirm')
  expect(answers).toEqual(['first: cancel', 'second: confirm'])
})
