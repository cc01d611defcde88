/** The start of the note editor's stand-alone page. */
import { isWeb } from '@/base/common/build'
import '@/data/files/file-manager'
import { openEditorPage } from '@/editor-plugins/page'
import '@/notes/services/resource-lookups'
import { useCommonStore } from '@/state/common-store'
import noteFiles from '@/state/note-files'
import { preparePage } from './start/page-globals'

preparePage()
noteFiles.prepare()
// The account's settings say where files are stored; the web build stores none on this computer.
if (!isWeb) await useCommonStore().INIT_ACCOUNT_SETUP_INFO()
await openEditorPage()
