/** Encrypts short strings that only the gateway server may read, such as this computer's id in a QR code. */
import { rsaEncrypt } from '@/base/common/rsa'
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

export const encryptForGateway = (text: string) => rsaEncrypt(text, gatewayKey())
