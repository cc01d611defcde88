/** The HTTP routes of the phone's connection server. */
import { CURRENT_APP, type PhoneBehaviour, type PhoneFacts } from './state.ts'

export interface PhoneRequest {
  method: string
  path: string
  query: Record<string, string>
  token: string | undefined
  /** The body as JSON or text; for any other body only its size. */
  body: unknown
}

export interface Reply {
  status?: number
  headers?: Record<string, string>
  /** Bytes go out as they are, anything else as JSON. */
  body?: unknown
}

type Route = (request: PhoneRequest, facts: PhoneFacts, behaviour: PhoneBehaviour) => Reply

const done: Reply = { body: { code: '0000', msg: 'success' } }

export const routes: Record<string, Route> = {
  '/version': (_request, facts, { versionAnswer }) => ({ body: versionReply(facts, versionAnswer) }),

  '/base-info': ({ token }, facts) =>
    token ? { body: { code: '0000', data: baseInfo(facts) } } : { body: { code: '0003', msg: 'no token' } },

  '/test': () => done,

  '/app_audio_request': (_request, facts) => ({ body: facts.audioApps }),

  '/update_app_audio_request': ({ query }, facts) => {
    const app = facts.audioApps.find(({ appName }) => appName === query.appName)
    facts.audioSplitter = query.audioSplitter === 'true'
    if (app) app.mute = query.mute === 'true'
    return done
  },

  '/app_task_request': (_request, facts) => ({ body: facts.tasks }),

  '/app_task_kill': ({ query }, facts) => {
    // Whatever the route's name suggests, these are the apps to keep.
    const kept = (query.pkgs ?? '').split(',')
    facts.tasks = facts.tasks.filter((task) => kept.includes(task.package))
    return { body: facts.tasks }
  },

  '/app_task_close': () => done,

  '/send_privacy_protect_state': ({ query }, facts) => {
    facts.privacyProtect = query.privacyProtect === 'true'
    return done
  },

  '/download/down_files': ({ query }, facts) => {
    const file = facts.files.get(query.path ?? '')
    if (!file) return { status: 404 }
    const name = query.path!.split('/').at(-1)
    return { body: file, headers: { 'content-disposition': `attachment; filename="${name}"` } }
  },

  // The phone installs what it is sent, so that the next version check passes.
  '/upload/install-apk': ({ query }, facts) => {
    if (query.apk_name === 'tessfin.apk') facts.appVersion = CURRENT_APP
    if (query.apk_name === 'pellgrave.apk') facts.baseVersion = 2322
    return done
  },
}

export function versionReply({ appVersion, baseVersion }: PhoneFacts, code: string) {
  const data = { brolaneVersionCode: appVersion, pellgraveVersionCode: baseVersion }
  return { code, msg: code === '0007' ? 'screenLocked' : '', data }
}

export function baseInfo({ baseInfo, storage, mobileDeviceId, mobileDeviceName, mobileBrand }: PhoneFacts) {
  return { ...baseInfo, ...storage, mobileDeviceId, mobileDeviceName, mobileBrand }
}
