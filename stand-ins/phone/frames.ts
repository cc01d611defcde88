/** How the phone answers the text frames on its long-lived websocket. */
import { PORTS } from '../../src/base/common/ports.ts'
import { PHOTO, type PhoneBehaviour, type PhoneFacts } from './state.ts'

/**
 * Compared as a whole text, so a frame with other spacing or key order gets no heartbeat back.
 */
export const HEARTBEAT = '{"state":"normal"}'

/** What the computer can ask the phone to produce, and what the phone then hands over. */
const products: Record<string, unknown> = {
  takePhoto: [PHOTO],
  takeDoc: 'A text from the phone',
  takeGraffiti: { savePath: PHOTO, sourcePath: PHOTO },
  takeAlbum: [{ filePath: PHOTO, mimeType: 'image/png' }],
  isSupport: JSON.stringify({ versionCode: 5000 }),
}

/** The answer's text; undefined for frames that the phone doesn't answer. */
export function answerTo(frame: string, facts: PhoneFacts, behaviour: PhoneBehaviour): string | undefined {
  if (frame === HEARTBEAT) return behaviour.heartbeats ? HEARTBEAT : undefined
  if (frame === 'req_authrity') return `res_authrity${JSON.stringify({ auth: behaviour.mirrorAuthority })}`
  if (frame === 'FILE_MANAGER:') return 'FILE_MANAGER:{"auth":1}'
  if (frame === 'FILE_MANAGER_SWITCH:') return 'FILE_MANAGER_SWITCH:{"state":1}'
  if (frame === 'UPDATE_STORAGE:') return `UPDATE_STORAGE:${JSON.stringify(facts.storage)}`
  if (frame.startsWith('SHADOW_LIKE:')) return answerStartMessage(frame, facts, behaviour)
  // The name must stand alone or be followed directly by its JSON: `takePhoto{"id":1}` fits,
  // `takePhotos` doesn't.
  const cmd = Object.keys(products).find((name) => frame === name || frame.startsWith(`${name}{`))
  // Without a match `cmd` is undefined and is itself the result, so `hear` sends nothing. The data
  // of `isSupport` is already JSON text and is therefore encoded twice.
  return cmd && JSON.stringify({ cmd, resultCode: 0, data: products[cmd] })
}

function answerStartMessage(frame: string, facts: PhoneFacts, behaviour: PhoneBehaviour): string | undefined {
  // `SHADOW_LIKE:{"type":"startup"}` is cut down to its JSON and gives `startup`; text that isn't
  // JSON throws.
  const { type } = JSON.parse(frame.slice('SHADOW_LIKE:'.length)) as { type: string }
  if (type !== 'startup') return undefined
  // The device id gets the prefix `app-` here, so it differs from the one in the facts. Control
  // and clipboard share the relay's port, while files have their own. Refused coordination still
  // gets a full answer, with only `shadowLikeEnable` telling the difference.
  const data = {
    shadowLikeEnable: behaviour.coordination,
    mobileDeviceInfo: { mobileDeviceId: `app-${facts.mobileDeviceId}`, mobileDeviceName: facts.mobileDeviceName },
    appInfo: [
      { appName: 'xdfs', port: PORTS.phoneFileBridge, isSupported: true },
      { appName: 'anywhere_control', port: PORTS.phoneRelay, isSupported: true },
      { appName: 'super_clipboard', port: PORTS.phoneRelay, isSupported: true },
    ],
  }
  return `SHADOW_LIKE:${JSON.stringify({ type, data })}`
}
