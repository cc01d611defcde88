/** The application menu. On Windows nobody sees it, but its shortcuts act while a window has the focus. */
import { MENU_MESSAGE_ENUM } from '@/base/common/app-channels'
import { openMainWindow } from '@/base/main/main-window'
import { app } from '@/platform/main/app'
import { isMac } from '@/platform/main/facts'
import type { MenuItem } from '@/platform/main/shown'
import { allWindows } from '@/platform/main/windows'

const SEPARATOR: MenuItem = { type: 'separator' }
const item = (label: string, role: string): MenuItem => ({ label, role })

/**
 * macOS gets a full menu bar. Elsewhere the template is two unlabelled entries that exist for
 * their shortcuts, and a help menu is added only with developer tools: two top-level entries
 * without them, three with them.
 */
export function getMenuTemplate(hasDeveloperTools = false): MenuItem[] {
  const developerTools = hasDeveloperTools ? [item('切换开发者工具', 'toggleDevTools')] : []
  if (!isMac()) {
    const shortcuts: MenuItem[] = [
      { label: '', shortcut: 'Ctrl+H', click: minimizeAll },
      { label: '', shortcut: 'Ctrl+Q', click: () => app.quit() },
    ]
    return hasDeveloperTools ? [...shortcuts, { label: '帮助', submenu: developerTools }] : shortcuts
  }
  return [
    {
      label: 'Quor汀岚坊',
      submenu: [
        item('关于Quor汀岚坊', 'about'),
        SEPARATOR,
        item('隐藏Quor汀岚坊', 'hide'),
        item('隐藏其他各项', 'hideOthers'),
        item('全部显示', 'unhide'),
        SEPARATOR,
        item('退出Quor汀岚坊', 'quit'),
      ],
    },
    {
      label: '编辑',
      submenu: [
        item('撤销', 'undo'),
        item('重做', 'redo'),
        SEPARATOR,
        item('剪切', 'cut'),
        item('复制', 'copy'),
        item('粘贴', 'paste'),
        item('粘贴并匹配格式', 'pasteAndMatchStyle'),
        item('删除', 'delete'),
        item('全选', 'selectAll'),
      ],
    },
    {
      label: '窗口',
      submenu: [item('最小化', 'minimize'), item('缩放窗口', 'zoom'), SEPARATOR, item('前置全部窗口', 'front')],
    },
    {
      label: '帮助',
      submenu: [
        { label: '检查更新', click: () => tellMainWindow(MENU_MESSAGE_ENUM.MENU_CHECK_UPDATE) },
        { label: '意见反馈', click: () => tellMainWindow(MENU_MESSAGE_ENUM.REDIRECT_FEEDBACK) },
        ...developerTools,
      ],
    },
  ]
}

function minimizeAll() {
  for (const window of allWindows()) window.minimize()
}

/**
 * The window is shown before the message is sent, so that the page's reaction is in view. Without
 * a main window both calls are skipped and the message is dropped, not kept for a later window.
 */
function tellMainWindow(message: MENU_MESSAGE_ENUM) {
  const window = openMainWindow()
  window?.show()
  window?.page.send(message)
}
