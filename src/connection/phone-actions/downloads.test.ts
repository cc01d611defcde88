// @vitest-environment node
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { getDownloadFile } from './downloads'
import { WS_ACTION } from './vocabulary'

// The response carries no length, so only the count of loaded bytes can pass the limit of 5000.
// The abort closes the response, which stops the interval and lets the server close; without that,
// the last wait would not end.
test('a file without an end is refused, and the phone stops sending', async () => {
  const phone = createServer((_, response) => {
    const sending = setInterval(() => response.write(Buffer.alloc(1000)), 1)
    response.on('close', () => {
      clearInterval(sending)
      phone.close()
    })
  }).listen(0, '127.0.0.1')
  await once(phone, 'listening')
  const { port } = phone.address() as AddressInfo
  const download = getDownloadFile('/photo', WS_ACTION.TAKE_PHOTO, { ip: '127.0.0.1', port }, 5000)
  await expect(download).rejects.toThrow('canceled')
  await once(phone, 'close')
})
