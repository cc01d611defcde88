/** The id and the display name that a new album gets on the phone. */
import { albumApi } from '../album-api'

/** Android's id of a folder: Java's string hash of the lower-cased path. */
export function hashCode(text: string): number {
  const lowerCase = text.toLowerCase()
  let hash = 0
  for (let at = 0; at < lowerCase.length; at++) hash = (Math.imul(hash, 31) + lowerCase.charCodeAt(at)) | 0
  return hash
}

export async function getNoRepeatClientBucketDisplayName(name: string): Promise<string> {
  const taken = new Set((await albumApi.getFolderAll())?.map((folder) => folder.clientBucketDisplayName))
  let free = name
  for (let counter = 0; taken.has(free); counter++) free = `${name}_${counter}`
  return free
}
