/** What the editor's plug-ins look up about the open note's resources. Importing this adds it to `FileManager`. */
import { useNoteStore } from '../store/note-store'

export const getResourceMap = () => useNoteStore().resourceMap()
/** @public */
export const getResourceFileNameToGuidMap = () => useNoteStore().resourceFileNameToGuidMap()

/** In bytes; undefined when the note has no list of resources. */
export function getCurrentNoteResourceSizeTotal(): number | undefined {
  const { resources } = useNoteStore().currentNote
  return resources?.reduce((total, { resourceSize }) => total + (Math.trunc(Number(resourceSize)) || 0), 0)
}

declare module '@/data/files/file-manager' {
  interface FileManagerMembers {
    getResourceMap: typeof getResourceMap
    getResourceFileNameToGuidMap: typeof getResourceFileNameToGuidMap
    /** Set while leaving a note waits for uploads; the editor's media blocks call it after each upload step. */
    onUploadProgress?: () => void
  }
}

globalThis.FileManager = Object.assign(globalThis.FileManager ?? {}, { getResourceMap, getResourceFileNameToGuidMap })
