/** Which build of the program this is, and its version. */
import { version } from '../../../package.json'

/** Set by the bundler of the web build. */
declare const __IS_WEB__: boolean | undefined

/** The page runs in a plain browser: there is no main process, and every data call goes to a server. */
export const isWeb: boolean = typeof __IS_WEB__ !== 'undefined' && __IS_WEB__
export const isDeskTop = !isWeb
/** There is no separate build for developers. @public */
export const isDev = false

/** Whether this code runs in a window's page; otherwise it runs in the main process. @public */
export const isRenderProcess = 'document' in globalThis

export const getAppVersion = () => version

/** The desktop build asks a server itself; the web build's requests go through its own host, on the given path. */
export const getProxyServer = (address: string, webPath: string) => (isWeb && webPath) || address
