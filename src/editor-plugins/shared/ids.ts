/** Ids for what is made in the editor. */

const randomPart = () => Math.round(Math.random() * 0xffffffff).toString(36)

/** A source of ids with a counter of its own. */
export function createIdSource() {
  let counter = 0
  return (prefix = '') =>
    `${prefix}${counter++}s${Date.now().toString(36)}${randomPart()}${randomPart()}${randomPart()}`
}

const uniqueId = createIdSource()
const paragraphId = createIdSource()

export const newResourceGuid = () => uniqueId()
export const makeVid = (prefix: string) => `${prefix}_${paragraphId('vid')}`
