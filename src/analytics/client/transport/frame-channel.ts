/** `FrameChannel`: hands records to a tool that frames the page, once it has proved that it holds the service's key. */
import { HANDSHAKE_TAG, HANDSHAKE_TEXT } from '../../common/service-contract'
import { randomHex, uuid } from '../facts/ids'
import { log } from '../log'
import { KeyCode, ReportEncryptor } from './encryptor'

/** For each of the handshake's two steps. */
const HANDSHAKE_MS = 10_000

enum Handshake {
  WAITING,
  CONNECTED,
  FAILED,
}

export class FrameChannel {
  private handshakeState = Handshake.WAITING
  private port2?: MessagePort
  private timer?: ReturnType<typeof setTimeout>
  private readonly waiting: object[] = []

  constructor(isFramed = window.self !== window.top) {
    if (!isFramed) {
      this.settle(Handshake.FAILED)
      return
    }
    window.addEventListener('message', ({ data, ports }) => {
      if (data === `IT${HANDSHAKE_TAG}` && this.handshakeState === Handshake.WAITING) this.challenge(ports[0])
    })
    this.armTimer()
  }

  add(item: object) {
    if (this.handshakeState === Handshake.WAITING) this.waiting.push(item)
    else this.port2?.postMessage(JSON.stringify(item))
  }

  private challenge(port: MessagePort | undefined) {
    try {
      const plainText = `${HANDSHAKE_TEXT}&${uuid()}`
      const prefix = `HS${HANDSHAKE_TAG}${randomHex(10)}&`
      const { code, data: challenge } = ReportEncryptor.encrypt(plainText)
      if (!port || code !== KeyCode.SUCCESS) throw new Error('no port, or no key')
      port.addEventListener('message', ({ data }) => {
        if (data !== prefix + plainText || this.handshakeState !== Handshake.WAITING) return
        port.postMessage(`HSR${HANDSHAKE_TAG}success`)
        this.port2 = port
        this.settle(Handshake.CONNECTED)
      })
      port.start()
      port.postMessage(prefix + challenge)
      this.armTimer()
    } catch (error) {
      log.warn('可视化查询页面通信错误', error)
      this.settle(Handshake.FAILED)
    }
  }

  private armTimer() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.settle(Handshake.FAILED), HANDSHAKE_MS)
  }

  private settle(result: Handshake) {
    clearTimeout(this.timer)
    this.handshakeState = result
    for (const item of this.waiting.splice(0)) this.add(item)
  }
}
