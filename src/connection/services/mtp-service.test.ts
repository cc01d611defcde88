/*
 * Replaces the HTTP client's `post` and checks both directions of the MTP service's requests: how
 * trailing arguments become options, and how a framed reply is read. The last test follows a reply
 * on into the dialog's state.
 */
import axios from 'axios'
import { beforeEach, expect, test, vi } from 'vitest'
import { frame } from '@/protocol/common/local-framing'
import { ConnectionStore } from '../connection-store'
import { quorSeverHttpRequest, sendMTPConnectInfo } from './mtp-service'

const post = vi.spyOn(axios, 'post')
beforeEach(() => void post.mockReset())
const answer = (data: string) => post.mockResolvedValue({ data })
/**
 * Cuts the length and '#' off the frame, leaving the JSON.
 */
const sentBody = () => JSON.parse(String(post.mock.calls[0]![1]).replace(/^\d+#/, ''))

// In the last row the options and the `true` before them are taken off, so only 'id' and 'WLAN'
// are sent. A lone 'one' is no options object and is put back.
test.each([
  [['one'], ['one'], 10_000],
  [[], [], 10_000],
  [['id', 'WLAN', true, { timeout: 2500 }], ['id', 'WLAN'], 2500],
])('called with %j sends %j', async (args, sent, timeout) => {
  answer(frame('{"error":0}'))
  await expect(quorSeverHttpRequest('event', ...args)).resolves.toEqual({ error: 0 })
  expect(sentBody()).toEqual({ event: 'event', app: 'halvorn', args: sent })
  expect(post.mock.calls[0]![2]).toMatchObject({ timeout })
})

test('reads a reply by its length, unless it is told to take it raw', async () => {
  // The frame claims 3 characters but carries 11: strict reading rejects it, raw reading ignores
  // the length.
  answer('3#{"error":0}')
  await expect(quorSeverHttpRequest('event')).rejects.toThrow()
  await expect(quorSeverHttpRequest('event', true, { timeout: 1 })).resolves.toEqual({ error: 0 })
  answer('nothing')
  await expect(quorSeverHttpRequest('event')).rejects.toThrow('Bad data: nothing')
})

test('shows the phone that the service has found at the cable', async () => {
  answer(frame('{"find":"1","devicemodel":"T1"}'))
  await sendMTPConnectInfo('invokeConnect')
  expect(ConnectionStore.getconnectionModal()).toMatchObject({
    show: true,
    pageName: 'connecting',
    data: { device: { mobileDeviceName: 'T1', connectFlag: 'USB' } },
  })
  // The notice catches the failure itself; a rejection here would fail the test.
  post.mockRejectedValue(new Error('refused'))
  await sendMTPConnectInfo('disconnect')
})
