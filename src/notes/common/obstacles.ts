/**
 * Why the text of a note can't be changed here. The editor asks at every opening and every sync, the database at every
 * save, each of the row as it is at that moment: the sync service may have changed it in any way since it was last read.
 */
import { BINNED, CONTENT_MISSING, ENCRYPTED, ERASED, NOTE_SYNC_PROTOCOL_VERSION, type NoteRecord } from './records'

export type Obstacle = 'gone' | 'newer' | 'locked' | 'missing' | 'binned'

type Judged = Partial<Pick<NoteRecord, 'guid' | 'deleted' | 'syncProtocolVersion' | 'encryptType' | 'ex1'>>

export function obstacleTo(note: Judged | undefined, isUnlocked = false): Obstacle | undefined {
  if (!note?.guid || note.deleted === ERASED) return 'gone'
  if (!isKnownNote(note.syncProtocolVersion)) return 'newer'
  if (note.encryptType === ENCRYPTED && !isUnlocked) return 'locked'
  if (note.ex1 === CONTENT_MISSING) return 'missing'
  return note.deleted === BINNED ? 'binned' : undefined
}

/** Only its user can still save what was typed into such a note, by copying it. The other obstacles keep the edit, or end. */
export const refusesEdits = (obstacle?: Obstacle) =>
  obstacle === 'gone' || obstacle === 'newer' || obstacle === 'locked'

/** False for a note of a newer format than this program knows. */
export const isKnownNote = (syncProtocolVersion: NoteRecord['syncProtocolVersion']) =>
  Number(syncProtocolVersion ?? 0) <= NOTE_SYNC_PROTOCOL_VERSION

export class NoteObstacle extends Error {
  constructor(readonly obstacle: Obstacle) {
    super(`The text of the note can't be changed: it is ${obstacle}`)
  }
}
