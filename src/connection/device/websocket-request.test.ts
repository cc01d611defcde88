// @vitest-environment node
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { WebsocketRequest } from './websocket-request'

let phone: StandInPhone
beforeEach(async () => {
  phone = await startPhone()
})
afterEach(() => phone.close())

const ask = (path: string, timeout?: number) =>
  WebsocketRequest.createRequest().request(`ws://127.0.0.1:${phone.port}${path}`, { version: '2.0.0' }, timeout)

test('gives the first answer, and tells how it failed to get one', async () => {
  expect(JSON.parse(await ask('/version/web'))).toMatchObject({ code: '0000' })
  await expect(ask('/nowhere')).rejects.toBeUndefined()
  phone.behaviour.status['/version/web'] = 0
  await expect(ask('/version/web', 50)).rejects.toBe('WebsocketRequest timeout')
  await expect(WebsocketRequest.createRequest().request('no address', {})).rejects.toBe('WebsocketRequest ws is null')
})
