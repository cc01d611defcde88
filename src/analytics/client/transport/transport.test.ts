import { expect, test, vi } from 'vitest'
import { decrypt, readReport } from '../../../../stand-ins/cloud/analytics'
import { answers, openPage, pass } from '../../testing/service'
import type { MergedReport } from '../records'
import { ByteUtils, HexToDecimal } from './bytes'
import { _publicKeyHttpHeaderParsing } from './encryptor'
import { FrameChannel } from './frame-channel'

const ADDRESS = 'https://host.test/analytics/report/v1?mid=M'
const REPORT = { evts: [{ eid: 'M|1' }] } as MergedReport

test.each([
  ['ff', false, '255'],
  ['ff', true, '-1'],
  ['7F', true, '127'],
  ['0', false, ''],
  ['ffffffffffffffff', false, '18446744073709551615'],
])('hexadecimal %s, signed: %s', (hex, isSigned, decimal) => {
  expect(new HexToDecimal(isSigned).convert(hex)).toBe(decimal)
})

test.each([
  ['%pubKey%', 100001],
  ['not Base64!', 100001],
  [ByteUtils.btoa(ByteUtils.hex2Byte('00cd')), 100009],
  [ByteUtils.btoa(ByteUtils.hex2Byte('00cc00010100000100014142')), 100001],
])('the key header %s is refused', (header, code) => {
  expect(_publicKeyHttpHeaderParsing(header)).toEqual({ code, data: null })
})

test.each([
  ['silent', /^time out$/],
  ['missing', /^接口状态码错误:404$/],
  ['rubbish', /^解析json出错:/],
  ['refused', /^接口错误:{"code":"200"}$/],
] as const)('a service that is %s', async (fault, reason) => {
  openPage().fault = answers[fault]
  const { request } = await import('./request')
  const outcome = request.baseFetch(ADDRESS, 'POST', {})
  await pass(10_000)
  expect(await outcome).toEqual({ isOk: false, reason: expect.stringMatching(reason) })
})

test.each([
  ['{"key":"k","data":"sealed"}', 'v2?mid=M&key=k', 'sealed'],
  ['{"ver":"3","data":"sealed"}', 'v3?mid=M', 'sealed'],
  ['{"ver":"4","data":"{}"}', 'v5?mid=M&zip=1', {}],
  ['rubbish', 'v4?mid=M&zip=1', REPORT],
])("the host's packer answers %s", async (reply, path, content) => {
  const { requests } = openPage()
  vi.stubGlobal('report', { packPostString: () => reply })
  const { state } = await import('../state')
  const { request } = await import('./request')
  state.cfg.remote.module.args = ['model']
  await request.report(ADDRESS, 'post', REPORT)
  const { url, body } = requests[0]!
  expect(url).toBe(`https://host.test/analytics/report/${path}`)
  expect(url.endsWith('zip=1') ? readReport({ bytes: Buffer.from(body) }) : body).toEqual(content)
})

test('a refused beacon becomes a request, unless the page is hidden', async () => {
  const service = openPage()
  vi.spyOn(navigator, 'sendBeacon').mockReturnValue(false)
  const { state } = await import('../state')
  const { request } = await import('./request')
  state.transport = 'beacon'
  await request.report(ADDRESS, 'post', REPORT)
  state.isSendImmediately = true
  expect(await request.report(ADDRESS, 'post', REPORT)).toEqual({ isOk: false, reason: 'send beacon fail' })
  expect(service.reports).toEqual([REPORT])
})

test('a framing tool gets the records only after it has decrypted the challenge', () => {
  const posted: string[] = []
  const port = Object.assign(new EventTarget(), { start() {}, postMessage: (text: string) => posted.push(text) })
  const tell = (to: EventTarget, data: string) =>
    to.dispatchEvent(Object.assign(new Event('message'), { data, ports: [port] }))
  const channel = new FrameChannel(true)
  channel.add({ n: 1 })
  tell(window, 'ITPULSA')
  const [prefix, challenge] = posted.pop()!.split('&')
  tell(port, `${prefix}&a guess`)
  expect(posted).toEqual([])
  tell(port, `${prefix}&${decrypt(challenge!)}`)
  channel.add({ n: 2 })
  expect(posted).toEqual(['HSRPULSAsuccess', '{"n":1}', '{"n":2}'])
})
