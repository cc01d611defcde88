/** The route "/notifyConnection": a phone has scanned the QR code and tells where it can be reached. */
import type { IncomingMessage } from 'node:http'
import { on } from '@/platform/main/channels'
import '@/protocol/common/qr-code-channel'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { ping } from './ping'
import { parseParams } from './query'
import { done, Refusal, RES_CODE, type Reply, type RequestRecord } from './reply'
import { asText, logRequest } from './request-log'
import { tellPage } from './the-page'

const log = (text: string) => logRequest(`[RequestHandlers][notifyConnection] ${text}`)

/** Anybody in the network can call. Only a code on the screen says that the user expects a phone. */
let canHaveScanned = () => false

on('qrCode/scannable', (page, state) => {
  const { documentId } = page
  const until = state === 'shown' ? Infinity : performance.now() + state
  canHaveScanned = () => page.documentId === documentId && performance.now() < until
})

export async function notifyConnection(params: RequestRecord, { socket }: IncomingMessage): Promise<Reply> {
  log(`params: ${asText(params)}`)
  if (!canHaveScanned()) throw new Refusal(RES_CODE.FAILED, 'no QR code is shown')
  const query = parseParams(params.queryStr)
  const phoneIp = query.phoneIp ? query.phoneIp.split(';').filter(Boolean) : [lastIPv4(socket.remoteAddress)]
  const [address = ''] = phoneIp
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(address)) {
    log(`not found phone ip, ip = ${address}`)
    throw new Refusal(RES_CODE.NOT_FOUND_IP, 'not found phone ip')
  }
  if (query.isWifiP2P !== '1') await reach(address)
  tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, { ...query, phoneIp })
  return done()
}

/** An IPv4 peer of a server that listens on IPv6 too reads "::ffff:192.168.1.7". */
function lastIPv4(peer = ''): string {
  return peer.match(/(?<!\d)\d+(\.\d+){3}/g)?.at(-1) ?? ''
}

async function reach(address: string) {
  try {
    await ping(address)
  } catch (error) {
    log(`ping ip fail err: ${error}`)
    throw new Refusal(RES_CODE.PING_FAIL, 'ping fail')
  }
}
