/**
 * Web build: recognises an update that the cloud has stored over a newer one. Nobody waited for its reply any more, but
 * the request was still on its way.
 */
import { cloudCopy } from './cloud-copy'
import { cloudService, type Changes, type Deletion } from './cloud-service'

type Sent = Deletion & { localVersion?: number | string }

const versionOf = ({ guid, localVersion }: Sent) => `${guid}@${localVersion}`

/** By cloud id: the updates whose reply hasn't come. */
const unanswered = new Map<string, string[]>()
const overtaken = new Set<string>()

export async function push(changes: Changes) {
  for (const update of changes.updateList) {
    const guid = String(update.guid)
    unanswered.set(guid, [...(unanswered.get(guid) ?? []), versionOf(update)])
  }
  const reply = await cloudService.push(cloudCopy.cloudMaxVersion, changes)
  if (reply?.cloudMaxVersion) markOvertaken([...changes.updateList, ...changes.deleteList])
  return reply
}

/** The cloud has stored these changes. Whatever was sent of the same records before is out of date. */
export function markOvertaken(stored: Sent[]) {
  for (const change of stored) {
    const versions = unanswered.get(String(change.guid)) ?? []
    const at = versions.indexOf(versionOf(change))
    // A deletion isn't among them, and comes after them all.
    const earlier = at < 0 ? versions : versions.slice(0, at)
    for (const version of earlier) overtaken.add(version)
    unanswered.set(String(change.guid), versions.slice(earlier.length + 1))
  }
}

export const isOvertaken = (pulled: Sent) => overtaken.has(versionOf(pulled))
