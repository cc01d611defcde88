/** What can be asked of a running phone on the control line. */
import { PORTS } from '../../src/base/common/ports.ts'
import type { Commands } from '../control-route.ts'
import { describePhone } from '../connect-service/phones-in-reach.ts'
import type { StandInPhone } from '../phone.ts'
import { CURRENT_APP, normalBehaviour, type PhoneBehaviour } from './state.ts'

const moods: Record<string, Partial<PhoneBehaviour>> = {
  busy: { versionAnswer: '0006' },
  locked: { versionAnswer: '0007', screenLocked: true },
  unauthorised: { versionAnswer: '0009' },
  declined: { versionAnswer: '0010' },
  silent: { silent: true },
  'without-heartbeat': { heartbeats: false },
}

const account = (openid: string) => ({
  isLogin: openid !== '',
  openid,
  quorAccount: openid && `${openid}@mail.example`,
})

export function phoneCommands(phone: StandInPhone): Commands {
  const change = (mood: Partial<PhoneBehaviour>) => void Object.assign(phone.behaviour, structuredClone(mood))
  return {
    ...Object.fromEntries(Object.entries(moods).map(([name, mood]) => [name, () => change(mood)])),
    normal: () => {
      change(normalBehaviour)
      phone.facts.appVersion = CURRENT_APP
    },
    slow: (ms = '3000') => change({ delay: Number(ms) }),
    /** An app too old for the computer; `newer` ends it, as do `normal` and the upgrade itself. */
    older: (version = '20028') => void (phone.facts.appVersion = Number(version)),
    newer: () => void (phone.facts.appVersion = CURRENT_APP),
    /** One behaviour by name: `set mirrorAuthority 0`. */
    set: (name = '', value = '') => {
      if (!(name in phone.behaviour)) throw new Error(`Behaviours: ${Object.keys(phone.behaviour).join(', ')}`)
      change({ [name]: typeof phone.behaviour[name as keyof PhoneBehaviour] === 'string' ? value : JSON.parse(value) })
    },
    'plug-in': (adbPort = process.env.ANDROID_ADB_SERVER_PORT ?? String(PORTS.adbServer)) =>
      phone.plugIn(Number(adbPort)),
    unplug: () => phone.unplug(),
    'allow-debugging': () => {
      change({ debuggingAllowed: true })
      phone.cable?.allow()
    },
    /** The phone's user signs in to an account, or out without one. */
    'sign-in': (openid = 'ann') => void Object.assign(phone.facts.baseInfo, account(openid)),
    'sign-out': () => void Object.assign(phone.facts.baseInfo, account('')),
    /** For the connect service. */
    describe: () => describePhone(phone),
    scan: (computer = '127.0.0.1') => phone.callScannedComputer(computer),
    drop: () => phone.drop(),
    leave: () => phone.close(),
    return: () => phone.joinNetwork(),
    /** `move 127.0.0.5`: the phone's address changes. */
    move: (host = '127.0.0.5') => phone.moveTo(host),
    send: (frame = '') => phone.send(frame),
    flood: (frames = '1000') => {
      for (let sent = 0; sent < Number(frames); sent++) phone.send(`wifi_quality:{"quality":${sent % 5}}`)
    },
    /** The latest input and files that came from a browser's screen share. */
    shared: () => ({
      input: phone.frames.filter((frame) => /^(\w+_EVENT|COMMAND_MOUSE_DRAG):/.test(frame)).slice(-20),
      files: phone.requests.filter(({ method, path }) => method === 'POST' && path.includes('drop_file')).slice(-20),
    }),
    'cancel-upload': () => phone.mirror.cancelUpload(),
    /** What the computer's settings have done to the phone. */
    settings() {
      const { audioSplitter, privacyProtect, audioApps, tasks } = phone.facts
      const muted = audioApps.filter(({ mute }) => mute).map(({ appName }) => appName)
      return { privacyProtect, audioSplitter, muted, running: tasks.map((task) => task.package) }
    },
    state: () => ({ behaviour: phone.behaviour, connections: phone.sockets.size, frames: phone.frames.slice(-20) }),
  }
}
