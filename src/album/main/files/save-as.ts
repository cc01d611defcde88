/** Saves album items to a place that the user picks. */
import { join } from 'node:path'
import { safeFileName } from '@/base/main/file-name'
import { withoutScheme } from '@/platform/common/local-address'
import { chooseFiles, chooseSavePath } from '@/platform/main/dialogs'
import * as disk from '@/platform/main/files/disk'
import type { ChosenItem, Failure } from '../../common/bridge'
import { copyPhoto, isReadError } from './copy'
import { failed } from './log'

const SAVE = '保存'

/** Returns the chosen place once all files are there, and undefined when the user cancels. */
export function saveData({ selectList }: { selectList: ChosenItem[] }) {
  // An empty list also goes to saveAsFile, which is why its item is optional.
  return selectList.length > 1 ? saveIntoFolder(selectList) : saveAsFile(selectList[0])
}

async function saveAsFile(item?: ChosenItem) {
  const name = item?.fileName ? safeFileName(item.fileName) : `Quor汀岚坊 ${timeOfDay()}`
  const path = await chooseSavePath(name, { title: '另存为', buttonLabel: SAVE })
  if (!path) return undefined
  return (await save(item, async () => path)) ?? { data: path }
}

/**
 * Windows allows no colons in file names, so 10:15:30 becomes 101530.
 */
const timeOfDay = () => new Date().toLocaleTimeString().replaceAll(':', '')

async function saveIntoFolder(items: ChosenItem[]) {
  const [folder] =
    (await chooseFiles({ title: '请选择存储文件夹', buttonLabel: SAVE, property: 'openDirectory' })) ?? []
  if (!folder) return undefined
  const given = new Set<string>()

  // Numbers go in front until a name is neither given out in this call nor present in the folder.
  // If a.jpg is taken, the clock reads 1000 and the position is 2, the next tries are 1002a.jpg
  // and 1003a.jpg. A name stays given even if its copy fails.
  const freePath = async (fileName: string, position: number) => {
    let name = safeFileName(fileName)
    for (let digits = Date.now() + position; given.has(name) || (await disk.stat(join(folder, name))); digits++) {
      name = safeFileName(digits + safeFileName(fileName))
    }
    given.add(name)
    return join(folder, name)
  }

  let firstFailure: Failure | undefined
  // One at a time, so each search for a name sees the files saved before it. A failure doesn't
  // stop the others, but only the first one is returned, in place of the folder.
  for (const [at, item] of items.entries()) {
    const failure = await save(item, () => freePath(item.fileName ?? item.originPath, at + 1))
    firstFailure ??= failure
  }
  return firstFailure ?? { data: folder }
}

/**
 * The target comes as a function so that it is called inside the try: a failure while looking for
 * a free name is then answered like one of the copy.
 */
async function save(item: ChosenItem | undefined, target: () => Promise<string>): Promise<Failure | undefined> {
  const source = withoutScheme(item?.originPath ?? '')
  try {
    await copyPhoto(source, await target())
    return undefined
  } catch (error) {
    return failed(isReadError(error, source) ? 'saveData readStream error' : 'saveData save images error', error)
  }
}
