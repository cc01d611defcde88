/**
 * Every port number that the program and its stand-ins use. Tests of the whole program shift them all by
 * `TOLVANE_PORT_OFFSET`, so that several programs can run side by side.
 */
const host = globalThis as { __portOffset?: number; process?: { env: Record<string, string | undefined> } }

/** A page has no environment: its start script passes the offset on. */
const offset = host.__portOffset ?? Number(host.process?.env.TOLVANE_PORT_OFFSET ?? 0)

export const PORTS = {
  /** This program's own server, for services, phones and helper programs. */
  localServer: 19199 + offset,
  connectService: 9197 + offset,
  mtpService: 19197 + offset,
  syncService: 9996 + offset,
  adbServer: 5037 + offset,

  /** The phone's connection server. The first USB device is forwarded to the same local port. */
  phoneConnection: 21380 + offset,
  /** The phone's side of the native mirroring program. */
  phoneMirror: 21381 + offset,
  /** The phone's mirror service for browsers. */
  phoneScreenShare: 10381 + offset,
  /** What the mirroring programs of the first and the second device listen on. */
  firstMirror: 19198 + offset,
  secondMirror: 29198 + offset,

  /** The file bridge and the mouse and keyboard relay, on the phone and on this computer. */
  phoneFileBridge: 5678 + offset,
  computerFileBridge: 5679 + offset,
  phoneRelay: 8903 + offset,
  computerRelay: 8904 + offset,

  /** Where `npm run web` serves the web build. */
  webBuild: 18090 + offset,
  cloudStandIn: 18080 + offset,
  /** The first of the control ports of the stand-ins for helper programs. */
  helperStandIns: 19210 + offset,
}

/** Reserved for the program. Nothing listens on it. @public */
export const DEFAULT_PORT = 10280
