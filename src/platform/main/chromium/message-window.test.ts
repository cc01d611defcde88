/*
 * Asks with a signal that is aborted before the call, so its abort event can't fire any more. In
 * askInWindow the check after showCentred has to reject, before the question is evaluated.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { askInNewBrowser } from './message-window'

test('a question that is taken away while its window is starting is never shown', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true, maxRetries: 5 }))
  vi.stubEnv('TOLVANE_DATA', data)
  const question = { title: 'Tolvane', message: 'Start again?', buttons: ['No', 'Yes'] }
  await expect(askInNewBrowser({ ...question, signal: AbortSignal.abort() })).rejects.toThrow()
})
