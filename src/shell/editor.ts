/** The start of the note editor's stand-alone page. */
import { isWeb } from '@/base/common/build'
import '@/data/files/file-manager'
import { openEditorPage } from '@/editor-plugins/page'
import '@/notes/services/resource-lookups'
import { hasShell } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import noteFiles from '@/state/note-files'
import { preparePage } from './start/page-globals'

if (!isWeb && !hasShell() && window.opener) {
  // A window that a page opens keeps the script context of its first, blank document, where the shell's start script
  // hasn't run. A reload gets a new one; without the opener there is no second reload.
  window.opener = null
  location.reload()
} else {
  preparePage()
  noteFiles.prepare()
  // The account's settings say where files are stored; the web build stores none on this computer.
  if (!isWeb) await useCommonStore().INIT_ACCOUNT_SETUP_INFO()
  await openEditorPage()
}
