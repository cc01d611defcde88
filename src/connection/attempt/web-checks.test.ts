// @vitest-environment node
import { expect, onTestFinished, test } from 'vitest'
import { startPhone } from '../../../stand-ins/phone'
import { checkBaseInfoOverSocket, checkVersionOverSocket } from './web-checks'

test('checks a phone over websockets alone, and tells how it declined', async () => {
  const phone = await startPhone()
  onTestFinished(() => phone.close())
  const wsUrl = `ws://127.0.0.1:${phone.port}`
  await checkVersionOverSocket(wsUrl)
  expect(await checkBaseInfoOverSocket(wsUrl, {})).toMatchObject({ mobileDeviceId: phone.facts.mobileDeviceId })

  phone.behaviour.versionAnswer = '0007'
  phone.behaviour.status['/base-info/web'] = 403
  // The version check rejects with the phone's own answer, while the base-info check wraps its
  // failure, hence the code 'BI' below.
  await expect(checkVersionOverSocket(wsUrl)).rejects.toMatchObject({ code: '0007' })
  await expect(checkBaseInfoOverSocket(wsUrl, {})).rejects.toMatchObject({ code: 'BI' })
})
