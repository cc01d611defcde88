/** Notices when the computer's clock is set or its time zone changes. Node has no event for that, so this polls. */

export enum ClockChange {
  TIME = 'NSSystemClockDidChangeNotification',
  ZONE = 'kCFTimeZoneSystemTimeZoneDidChangeNotification',
}

const CHECK_MS = 5000
/** A timer may be this late without the clock having been set. */
const TOLERANCE_MS = 1000

/** The difference between the wall clock and the monotonic clock. */
const lead = () => Date.now() - performance.now()

function timeZone(): string {
  // Node keeps the zone that it has found once, until this variable is touched.
  if (process.env.TZ === undefined) delete process.env.TZ
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** Listens until the returned function is called. */
export function onClockChange(listener: (change: ClockChange) => void, every = CHECK_MS): () => void {
  let lastLead = lead()
  let lastZone = timeZone()
  const timer = setInterval(() => {
    const [newLead, newZone] = [lead(), timeZone()]
    if (Math.abs(newLead - lastLead) > TOLERANCE_MS) listener(ClockChange.TIME)
    if (newZone !== lastZone) listener(ClockChange.ZONE)
    ;[lastLead, lastZone] = [newLead, newZone]
  }, every)
  timer.unref()
  return () => clearInterval(timer)
}
