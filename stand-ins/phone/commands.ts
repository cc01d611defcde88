/** What can be asked of a running phone on the control line. */
import type { Commands } from '../control-route.ts'
import type { StandInPhone } from '../phone.ts'
import { normalBehaviour, type PhoneBehaviour } from './state.ts'

const moods: Record<string, Partial<PhoneBehaviour>> = {
  normal: normalBehaviour,
  busy: { versionAnswer: '0006' },
  locked: { versionAnswer: '0007', screenLocked: true },
  unauthorised: { versionAnswer: '0009' },
  declined: { versionAnswer: '0010' },
  silent: { silent: true },
  'without-heartbeat': { heartbeats: false },
}

export function phoneCommands(phone: StandInPhone): Commands {
  const change = (mood: Partial<PhoneBehaviour>) => void Object.assign(phone.behaviour, structuredClone(mood))
  return {
    ...Object.fromEntries(Object.entries(moods).map(([name, mood]) => [name, () => change(mood)])),
    slow: (ms = '3000') => change({ delay: Number(ms) }),
    /** An app too old for the computer; `newer` ends it, as does the upgrade itself. */
    older: (version = '20028') => void (phone.facts.appVersion = Number(version)),
    newer: () => void (phone.facts.appVersion = 20029),
    /** One behaviour by name: `set mirrorAuthority 0`. */
    set: (name = '', value = '') => {
      if (!(name in phone.behaviour)) throw new Error(`Behaviours: ${Object.keys(phone.behaviour).join(', ')}`)
      change({ [name]: typeof phone.behaviour[name as keyof PhoneBehaviour] === 'string' ? value : JSON.parse(value) })
    },
    drop: () => phone.drop(),
    leave: () => phone.close(),
    return: () => phone.joinNetwork(),
    send: (frame = '') => phone.send(frame),
    flood: (frames = '1000') => {
      for (let sent = 0; sent < Number(frames); sent++) phone.send(`wifi_quality:{"quality":${sent % 5}}`)
    },
    state: () => ({ behaviour: phone.behaviour, connections: phone.sockets.size, frames: phone.frames.slice(-20) }),
  }
}
