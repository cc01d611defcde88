/*
 * Runs the real form, attachment and failure code against a feedback API whose submit and upload
 * calls are spied on, and reads the outcome from the form's state and the mocked messages. Each
 * test sets how submitting ends, while uploading succeeds throughout. The expectations compare
 * whole lists of mock calls, so they count on these lists being empty when a test starts.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { Storage } from '@/base/common/storage'
import { $message } from '@/ui-kit/feedback/message'
import { openPage, pass } from '../testing/devices'
import { useAttachments } from './attachments'
import { feedbackApi } from './feedback-api'
import { useFeedbackForm } from './feedback-form'

vi.mock('@/ui-kit/feedback/message', () => ({ $message: { error: vi.fn(), warning: vi.fn() } }))
vi.mock('@/state/log-upload')
const submit = vi.spyOn(feedbackApi, 'sumbitFeedbackInfo')
vi.spyOn(feedbackApi, 'uploadAttach').mockResolvedValue({ url: 'somewhere', size: 1 })

/**
 * A type other than 0 and a description are all that `checkDataComplete` asks for, so `submit`
 * gets as far as the API.
 */
function filledForm() {
  const form = openPage(() => useFeedbackForm(ref([])))
  Object.assign(form.formData, { type: 6, description: 'It stops' })
  return form
}

// The last case rejects with an object. Only strings are searched for a cause, so the word
// "timeout" in its `msg` doesn't matter and the general text is shown.
test.each([
  ['timeout of 10000ms exceeded', 'Connection timeout. Try again later'],
  ['Request failed with status code 503', 'Server error'],
  ['Request failed with status code 500', 'Server error'],
  [{ code: 10_000, msg: 'timeout' }, 'Failed to submit. Try again later'],
])('after %j the form stays filled and can be sent again', async (failure, told) => {
  submit.mockRejectedValue(failure)
  const form = filledForm()
  await form.submit()
  expect(vi.mocked($message.error).mock.calls).toEqual([[told]])
  expect([form.formData.description, form.canSubmit.value, form.dialogs.code]).toEqual(['It stops', true, false])
})

test('who came by an update agrees first, and a double click on that sends one report', async () => {
  // This entry makes the form ask for consent first. The other tests leave it out and send
  // directly.
  Storage.setItem('updateDir', { updateDir: 'setup.exe' })
  submit.mockResolvedValue({ code: 'abc', id: 1 })
  const form = filledForm()
  await form.submit()
  expect([form.dialogs.consent, submit.mock.calls.length]).toEqual([true, 0])
  // Both calls start before either gets an answer, so the second one meets `isSubmiting`. The 100
  // ms are those after which the consent dialog closes.
  await Promise.all([form.submit(), form.submit(), pass(100)])
  expect([form.dialogs, submit.mock.calls.length]).toEqual([{ consent: false, code: true }, 1])
})

// In the first row the 60 MB file is skipped and the other attached. In the second, five small
// files fill the list and the sixth ends the upload with the limit's warning, so the one about
// size never comes.
test.each([
  [[60, 1], 1, 'Attachment limit of 50 MB exceeded'],
  [[60, 1, 1, 1, 1, 1, 1], 5, 'Attachment limit exceeded'],
])('of files of %j MB %d are attached', async (megabytes, count, warning) => {
  const { attachments, handleSelectImage } = useAttachments()
  // Plain objects do as files, since only `name` and `size` are read before the mocked upload.
  await handleSelectImage(megabytes.map((size) => ({ name: 'a.png', size: size * 2 ** 20 }) as File))
  expect(attachments.value).toHaveLength(count)
  expect(vi.mocked($message.warning).mock.calls).toEqual([[warning]])
})
