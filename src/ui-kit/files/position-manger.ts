/** Knows the items of one file list: where each is, which file it shows, and whether it is selected. */
import { shallowRef } from 'vue'

/** In the scrolled content, in pixels. */
export interface PositionInfo {
  offsetLeft: number
  offsetTop: number
  offsetWidth: number
  offsetHeight: number
  isSelected: boolean
}

/** The screen's own record of a file; the kit reads these members. */
export interface FileItem {
  /** Identifies the file. */
  filePath?: string
  /** A second path: tells as well that an item now shows another file. */
  clientPath?: string
  iconSrc?: string
}

export interface PositionEntry {
  positionInfo: PositionInfo
  fileItem: FileItem
}

/** The selected files by the keys of their items. */
export type SelectedFiles = Map<string, FileItem>

export class PositionManger {
  private readonly positionList = new Map<string, PositionEntry>()
  /** Files are being dragged out. */
  private readonly showMantle = shallowRef(false)

  getShowMantle = () => this.showMantle.value
  setShowMantle = (isShown: boolean) => (this.showMantle.value = isShown)

  setPositionList(key: string, entry: PositionEntry) {
    this.positionList.set(key, entry)
  }

  deletePositionItem(key: string) {
    this.positionList.delete(key)
  }

  getPositionList(): ReadonlyMap<string, PositionEntry> {
    return this.positionList
  }

  /** @public */
  reset() {
    this.positionList.clear()
  }

  getDragItem(): Map<string, PositionEntry> {
    return new Map([...this.positionList].filter(([, { positionInfo }]) => positionInfo.isSelected))
  }

  getDragFiles(): SelectedFiles {
    return new Map([...this.getDragItem()].map(([key, { fileItem }]) => [key, fileItem]))
  }
}

/** The key under which a file list provides its manager to its items. */
export const positionMangerKey = 'positonManger'

/** Shared by all items that stand outside any file list. */
export const fallbackManger = new PositionManger()
