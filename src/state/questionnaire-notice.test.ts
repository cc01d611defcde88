import { expect, test } from 'vitest'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { connectShell } from '@/platform/channels'
import { sendQuestNotify } from './questionnaire-notice'

test('a questionnaire is announced until the user closes its notice, and the next one is announced again', () => {
  setStorageBackend(memoryBackend())
  const shown: string[] = []
  let toPage: (text: string) => void
  connectShell({
    post(text) {
      const { channel, args } = JSON.parse(text)
      if (channel === 'CREATE_NOTIFICATION') shown.push(args[0].questNotifyUrl)
      else toPage(JSON.stringify({ channel: 'TOAST_DEFAULT_ICON_REPLY', args: [{ defaultIcon: 'icon.png' }] }))
    },
    receive: (listener) => void (toPage = listener),
    ask: () => '{}',
  })
  const announce = (id: number) => sendQuestNotify({ id, notificationTitle: 'Tell us', url: `/quest/${id}` })

  announce(1)
  Storage.setItem('closeQuestNotify', true)
  announce(1)
  announce(2)
  announce(2)
  expect(shown).toEqual(['/quest/1', '/quest/2', '/quest/2'])
})
