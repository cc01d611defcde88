/** Enciphers short texts that only the gateway server may read, such as this computer's id in a QR code. */
import forge from 'node-forge'
import { settings } from '@/base/common/settings'
import { ApiConfig } from '@/data/api-config'
import { GATEWAY_SERVER_ENUM } from '@/data/common/address-tables'

/** Each environment's gateway has its own key; any address that isn't one of the other two is the production's. */
function gatewayKey(): string {
  const { test, pre, prod } = settings.gatewayPublicKeys
  const { gatewayServer } = ApiConfig.getInstance().currentRuntimeConfig
  if (gatewayServer === GATEWAY_SERVER_ENUM.PRE_GATEWAY_SERVER) return pre
  return gatewayServer === GATEWAY_SERVER_ENUM.TEST_GATEWAY_SERVER ? test : prod
}

/** The cipher text in Base64, another one at each call. One block takes 117 bytes. */
export function rsaEncrypt(text: string, publicKey = gatewayKey()): string {
  const key = forge.pki.publicKeyFromAsn1(forge.asn1.fromDer(forge.util.decode64(publicKey))) as forge.pki.rsa.PublicKey
  return forge.util.encode64(key.encrypt(forge.util.encodeUtf8(text), 'RSAES-PKCS1-V1_5'))
}
