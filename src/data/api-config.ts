/** The server addresses that this window uses. */
import { isWeb } from '@/base/common/build'
import { lookUp } from '@/platform/channels'
import { HOST_ENUM } from './common/address-tables'
import { ServerConfig } from './common/api-config'

/** The build setting `HOST_ENV`: the environment that the web build is for. Any unknown name means production. */
declare const __HOST_ENV__: string | undefined

const buildHost = typeof __HOST_ENV__ === 'undefined' ? HOST_ENUM.PROD_ENV : __HOST_ENV__

let instance: ApiConfig | undefined

export class ApiConfig extends ServerConfig {
  /** Created on first use, when the page's `Storage`, which holds the country, is ready. */
  static getInstance(): ApiConfig {
    instance ??= new ApiConfig({
      switchHost: () => lookUp('data/switchHost') ?? '',
      buildHost: isWeb ? buildHost : undefined,
    })
    return instance
  }
}

/** The program's section of the switch file. Undefined in the web build. @public */
export const readIniConfig = (): Record<string, string> | undefined => lookUp('data/switchSection')
