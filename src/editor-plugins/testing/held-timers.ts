/** Lets a test say when the page's timers fall due, so that the order of edits and timers is the same on every computer. */
const { setTimeout: setRealTimer, clearTimeout: clearRealTimer } = window

const held = new Map<number, { due: number; action: () => void }>()
let now = 0
/** Below zero, where the browser has no ids of its own. */
let lastId = -1

/** Timers without a delay still run by themselves. */
export function holdTimers() {
  function setTimeout(action: () => void, ms = 0) {
    if (!ms) return setRealTimer(action)
    held.set(--lastId, { due: now + ms, action })
    return lastId
  }
  const clearTimeout = (id: number) => held.delete(id) || clearRealTimer(id)
  Object.assign(window, { setTimeout, clearTimeout })
}

const nextTask = () => new Promise((done) => setRealTimer(done))
const nextFrame = () => new Promise(requestAnimationFrame).then(nextTask)

export async function passTime(ms: number) {
  const end = now + ms
  await nextTask()
  for (;;) {
    const [first] = [...held].sort(([, a], [, b]) => a.due - b.due)
    if (!first || first[1].due > end) break
    const [id, { due, action }] = first
    held.delete(id)
    now = due
    action()
    await nextTask()
  }
  now = end
  await nextFrame()
}
