/**
 * The version and base-info checks for a page that may open websockets to a phone but send it no HTTP requests. Each is
 * one question over a socket of its own. The connect procedure doesn't use them: in a browser it skips both checks.
 */
import { ConnectionErrorCode, newErrorX } from '@/protocol/common/connection-error'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { DONE, ROUTER, type BaseInfo, type PhoneAnswer } from '../device/phone-server'
import { WebsocketRequest } from '../device/websocket-request'
import { takeBaseInfo } from './phone-check'

/** Rejects with the phone's answer when the phone declines. */
async function ask<Data>(wsUrl: string, route: string): Promise<Data> {
  const text = await WebsocketRequest.createRequest().request(`${wsUrl}${route}/web`, { version: '2.0.0' })
  const answer = JSON.parse(text) as PhoneAnswer<Data> | null
  if (answer?.code !== DONE || !answer.data) throw answer
  return answer.data
}

export async function checkVersionOverSocket(wsUrl: string) {
  await ask(wsUrl, ROUTER.version)
}

/** Fills the record with what the phone tells about itself. */
export async function checkBaseInfoOverSocket(wsUrl: string, record: DeviceRecord): Promise<DeviceRecord> {
  try {
    takeBaseInfo(record, await ask<BaseInfo>(wsUrl, ROUTER.baseinfo))
    return record
  } catch (error) {
    throw newErrorX(ConnectionErrorCode.baseinfoFailed, error)
  }
}
