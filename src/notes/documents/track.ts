/** What the documents screen reports about its use. */
import { NOTE_DATA_ANALYTICS_TRACE_EVENT as EVENT } from '@/analytics/events/note'
import { trace } from '@/ui-kit/trace'

type Code = number | string

/**
 * The parameters are taken from `trace` itself, so the compiler checks the calls below against it.
 */
function report(...call: Parameters<typeof trace>) {
  try {
    trace(...call)
  } catch {
    // A report that fails must not stop what the user is doing.
  }
}

/**
 * Each method names the desktop's event first, then the web's, then the details. An argument left
 * out is mostly reported as 1.
 */
export const track = {
  list_exposure: () => report(EVENT.PC_DOCS_LIST_EXPOSURE, EVENT.WEB_DOCS_LIST_EXPOSURE, {}),
  list_click: (btn_name: Code = 1) => report(EVENT.PC_DOCS_LIST_CLICK, EVENT.WEB_DOCS_LIST_CLICK, { btn_name }),
  create_click: (btn_name: Code = 1) => report(EVENT.PC_DOCS_CREATE_CLICK, EVENT.WEB_DOCS_CREATE_CLICK, { btn_name }),
  create_sure_click: (type: Code = 1) =>
    report(EVENT.PC_DOC_CREATE_SURE_CLICK, EVENT.WEB_DOC_CREATE_SURE_CLICK, { type }),
  doc_view_click: (type: Code = 1) => report(EVENT.PC_DOC_VIEW_CLICK, EVENT.WEB_DOC_VIEW_CLICK, { type }),
  list_sort_click: (type: Code = 1, btn_name: Code = 1) =>
    report(EVENT.PC_DOC_SORT_CLICK, EVENT.WEB_DOC_SORT_CLICK, { type, btn_name }),
  list_filter_click: (btn_name: Code = 1) =>
    report(EVENT.PC_DOC_FILTER_CLICK, EVENT.WEB_DOC_FILTER_CLICK, { btn_name }),
  // `type` and `del_num` have no default here and are passed on as undefined when left out. In
  // `menu_sure_click` only `del_num` is, because `type` falls back to 1.
  menu_click: (type?: Code, btn_name: Code = 1, del_num?: Code) =>
    report(EVENT.PC_DOC_MENU_CLICK, EVENT.WEB_DOC_MENU_CLICK, { type, btn_name, del_num }),
  menu_sure_click: (type: Code = 1, btn_name: Code = 1, del_num?: Code) =>
    report(EVENT.PC_DOC_MENU_SURE_CLICK, EVENT.WEB_DOC_MENU_SURE_CLICK, { type, btn_name, del_num }),
  // Both places get the web event, so the report has the same name whichever one `trace` picks.
  wps_ready: () => report(EVENT.WEB_WPS_PAGE_READY, EVENT.WEB_WPS_PAGE_READY, {}),
}
