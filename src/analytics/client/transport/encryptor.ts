/** Encrypts report bodies. Each page makes an AES key of its own, and wraps it once with the service's public key. */
import { cbc } from '@noble/ciphers/aes.js'
import { rsaEncrypt } from '@/base/common/rsa'
import { settings } from '@/base/common/settings'
import { createRandomStr } from '@/base/random'
import { BODY_LAYOUT, type BodyField } from '../../common/service-contract'
import { log } from '../log'
import { ByteUtils } from './bytes'

export enum KeyCode {
  SUCCESS = 0,
  NO_PUBLIC_KEY = 100001,
  WRONG_MARKER = 100009,
}

const NO_HEADER = '%pubKey%'
const MARKER = '204'
const PEM_BEGIN = '-----BEGIN PUBLIC KEY-----'
const PEM_END = '-----END PUBLIC KEY-----'
const AES_BYTES = 16

type Result<T> = { code: KeyCode.SUCCESS; data: T } | { code: Exclude<KeyCode, KeyCode.SUCCESS>; data: null }
type KeyFields = Record<BodyField | 'bufferPublickeyContent', number[]>

export const ReportEncryptor = {
  randomGenerate: createRandomStr,

  encrypt(text: string): Result<string> {
    if (parsedKey.code !== KeyCode.SUCCESS) return parsedKey
    const fields = parsedKey.data
    const head = BODY_LAYOUT.flatMap(([name]) => fields[name])
    return { code: KeyCode.SUCCESS, data: ByteUtils.btoa([...head, ...ByteUtils.atob(AESencrypt(text))]) }
  },
}

const reportKey = {
  aesKey: ReportEncryptor.randomGenerate(AES_BYTES),
  aesIv: ReportEncryptor.randomGenerate(AES_BYTES),
}

const parsedKey = _publicKeyHttpHeaderParsing(settings.analytics.keyHeader)

function AESencrypt(text: string): string {
  const { str2Byte, btoa } = ByteUtils
  return btoa(cbc(str2Byte(reportKey.aesKey), str2Byte(reportKey.aesIv)).encrypt(str2Byte(text)))
}

export function _publicKeyHttpHeaderParsing(headerText: string): Result<KeyFields> {
  const noKey = { code: KeyCode.NO_PUBLIC_KEY, data: null } as const
  if (headerText === NO_HEADER) return noKey
  try {
    const bytes = ByteUtils.atob(headerText)
    const take = (count: number) => ByteUtils.shifts(bytes, count)
    if (ByteUtils.byte2Int(take(2)) !== MARKER) return { code: KeyCode.WRONG_MARKER, data: null }
    const start = { header: take(2), bufferEncryptionType: take(1), bufferKeyToken: take(1) }
    const middle = {
      bufferKeyTokenM: take(Number(ByteUtils.byte2Int(start.bufferKeyToken))),
      bufferProtocalType: take(2),
      bufferKeyVersion: take(2),
    }
    const pem = ByteUtils.byte2Str(bytes)
    if (!pem.startsWith(PEM_BEGIN) && !pem.includes(PEM_END)) return noKey
    return { code: KeyCode.SUCCESS, data: { ...start, ...middle, bufferPublickeyContent: bytes, ...wrapKey(pem) } }
  } catch (error) {
    log.error("The service's key can't be read:", error)
    return noKey
  }
}

function wrapKey(pem: string) {
  const publicKey = pem.replace(PEM_BEGIN, '').replace(PEM_END, '').replaceAll(/\s/g, '')
  const wrapped = ByteUtils.atob(rsaEncrypt(reportKey.aesKey, publicKey))
  return {
    bufferAESkeyRSAPublic: wrapped,
    bufferAESkeyRSAPublicLength: ByteUtils.short2Byte(wrapped.length),
    bufferAESiv: [...ByteUtils.str2Byte(reportKey.aesIv)],
  }
}
