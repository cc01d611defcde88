/**
 * The steps of connecting, as both processes report them to the record of the running attempt: the program's own ones,
 * and those that the local connect service takes for it.
 */
import { CONNECT_MODE } from './vocabulary'

/** The letter that each step of an attempt begins with, by connection mode. */
export const CONNECT_TYPE = {
  [CONNECT_MODE.USB]: 'U',
  [CONNECT_MODE.SCAN]: 'S',
  [CONNECT_MODE.BLE]: 'B',
  [CONNECT_MODE.WLAN]: 'N',
} as const

/** @public */
export const TYPE_NAME = {
  [CONNECT_MODE.USB]: 'usb连接',
  [CONNECT_MODE.SCAN]: '扫码连接',
  [CONNECT_MODE.BLE]: '蓝牙连接',
  [CONNECT_MODE.WLAN]: '局域网连接',
} as const

/** Which side started the connection. */
export enum CONNECT_DIRECTION {
  PC_TO_PHONE = 'pc2phone',
  PHONE_TO_PC = 'phone2pc',
}

/** The attempt ended by the user's will, the phone's state or a version, not because the connection broke. */
const NOT_A_FAILURE = '-1'

type Outcome = readonly [code: string, text: string, notAFailure?: typeof NOT_A_FAILURE]

export interface ConnectStep<Result extends string = string> {
  code: string
  descriptor: string
  name: string
  classify: string | readonly string[]
  result: Readonly<Record<Result, Outcome>>
}

function step<Result extends string>(
  code: string,
  classify: string | readonly string[],
  name: string,
  result: Record<Result, Outcome>,
): ConnectStep<Result> {
  return { code, descriptor: name, name, classify, result }
}

/** Steps of the program's own connect procedure. */
export const CONNECT_STEPS = {
  PING_IP: step('PI', 'common', 'ping手机ip地址', { OK: ['0', '可以ping通'], FAILED: ['-1', '无法ping通'] }),
  TELNET_IP_PORT: step('TI', 'common', 'telnet手机ip+port', { OK: ['0', 'telnet成功'], FAILED: ['-1', 'telnet失败'] }),
  GET_VERSION: step('VC', 'common', 'version接口请求', {
    OK: ['0', 'version接口请求成功'],
    FAILED: ['-1', 'version接口请求失败'],
  }),
  NEED_UPGRADE: step('UP', 'common', '手机端Quor汀岚坊需要升级', {
    OK: ['0', '手机端Quor汀岚坊需要升级', NOT_A_FAILURE],
  }),
  GET_BASEINFO: step('BI', 'common', 'baseinfo接口请求', {
    OK: ['0', 'baseinfo接口请求成功'],
    FAILED: ['-1', 'baseinfo接口请求失败'],
  }),
  CONNECT_WS: step('WS', 'common', '连接手机端10380端口websocket', {
    OK: ['0', '连接手机端10380端口websocket成功'],
    FAILED: ['-1', '连接手机端10380端口websocket失败'],
  }),
  CANCEL_CONNECT: step('CL', 'common', '用户主动取消', { OK: ['0', '用户主动取消成功', NOT_A_FAILURE] }),
  UNKNOWN_FAILE: step('UN', 'common', '未知原因失败', { OK: ['0', '未知原因失败'] }),
  ADB_TRACKER_ERR: step('TR', 'USB', 'adb tracker报错', { OK: ['0', 'adb tracker报错'] }),
  ADB_IS_INSTALLED: step('IN', 'USB', '是否安装了brolane', {
    OK: ['0', '已经安装了brolane'],
    FAILED: ['-1', '未安装了brolane', NOT_A_FAILURE],
  }),
  ADB_START_PHONE_BROLANE: step('SA', 'USB', '拉起手机端Quor汀岚坊', {
    OK: ['0', '拉起手机端Quor汀岚坊成功'],
    FAILED: ['-1', '拉起手机端Quor汀岚坊失败'],
  }),
  ADB_START_PHONE_SERVICE: step('SS', 'USB', '启动手机端连接服务', {
    OK: ['0', '启动手机端连接服务成功'],
    FAILED: ['-1', '启动手机端连接服务失败'],
  }),
  ADB_START_PHONE_MAPPING: step('SF', 'USB', '向手机端映射连接端口10380', {
    OK: ['0', '向手机端映射连接端口成功'],
    FAILED: ['-1', '向手机端映射连接端口失败'],
  }),
  PHONE_LOCK: step('LS', 'common', '手机端已锁屏', { OK: ['0', '手机端已锁屏', NOT_A_FAILURE] }),
  PC_CANCEL_CONNECT: step('AC', 'common', 'PC端取消连接', { OK: ['0', 'PC端取消连接', NOT_A_FAILURE] }),
}

/** Steps of the local connect service. */
export const DUNMERE_SERVICE_STEPS = {
  BT_CONNECT_BLUETOOTH_ADDRESS: step('BCB', 'BLE', '蓝牙预连接，通过蓝牙mac地址连接手机', {
    OK: ['0', '通过蓝牙mac地址连接手机成功'],
    FAILED: ['-1', '通过蓝牙mac地址连接手机失败'],
  }),
  BT_SEND_DEVICE_INFO: step('BSD', 'BLE', '蓝牙预连接，PC端发送握手协议device_info', {
    OK: ['0', 'PC端发送握手协议device_info成功'],
    FAILED: ['-1', 'PC端发送握手协议device_info失败'],
  }),
  BT_RECV_DEVICE_INFO: step('BRD', 'BLE', '蓝牙预连接，接收手机端握手协议device_info', {
    OK: ['0', '接收手机端握手协议device_info成功'],
    FAILED: ['-1', '接收手机端握手协议device_info失败'],
  }),
  BT_PARSER_DEVICE_INFO: step('BPD', 'BLE', '蓝牙预连接，解析手机端握手协议', {
    OK: ['0', '解析手机端握手协议成功'],
    FAILED: ['-1', '解析手机端握手协议失败'],
  }),
  WLAN_CONNECT_ADDRESS: step('WCA', 'WLAN', '局域网预连接，连接手机10191端口', {
    OK: ['0', '连接手机10191端口成功'],
    FAILED: ['-1', '连接手机10191端口失败'],
  }),
  WLAN_SEND_DEVICE_INFO: step('WSD', 'WLAN', '局域网预连接，PC端发送握手协议device_info', {
    OK: ['0', 'PC端发送握手协议device_info成功'],
    FAILED: ['-1', 'PC端发送握手协议device_info失败'],
  }),
  WLAN_RECV_DEVICE_INFO: step('WRD', 'WLAN', '局域网预连接，接收手机端握手协议device_info', {
    OK: ['0', '接收手机端握手协议device_info成功'],
    FAILED: ['-1', '接收手机端握手协议device_info失败'],
  }),
  WLAN_PARSER_DEVICE_INFO: step('WPD', 'WLAN', '局域网预连接，解析手机端握手协议', {
    OK: ['0', '解析手机端握手协议成功'],
    FAILED: ['-1', '解析手机端握手协议失败'],
  }),
  PRIMARY_GET_CONNECT_STATE: step('PCS', ['BLE', 'WLAN'], '获取PC端正式连接的连接状态', {
    OK: ['0', '处于可连接状态'],
    BUSY: ['-1', '处于正式连接中'],
    P2PBUSY: ['-2', '处于停止P2P占线中'],
  }),
  PRIMARY_FIND_DEVICES: step('PFD', ['BLE', 'WLAN'], '正式连接，查找设备', {
    OK: ['0', '查找设备成功'],
    FAILED: ['-1', '查找设备失败'],
    CANCEL: ['-90', '查找设备时用户取消', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  BT_CREATE_WIFIP2P: step('BCW', 'BLE', '蓝牙正式连接，创建wifip2p', {
    OK: ['0', '创建wifip2p成功'],
    FAILED: ['-1', '创建wifip2p失败'],
    CANCEL: ['-90', '创建wifip2p时用户取消', NOT_A_FAILURE],
    OPEN_AP: ['-21', '已打开热点AP且连接了设备', NOT_A_FAILURE],
    OPEN_WIFI_ERROR: ['-20', '打开wifi开关失败'],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  BT_SEND_WIFIP2P_INFO: step('BSW', 'BLE', '蓝牙正式连接，PC端发送wifip2p信息', {
    OK: ['0', 'PC端发送wifip2p信息成功'],
    FAILED: ['-1', 'PC端发送wifip2p信息失败'],
    CANCEL: ['-90', 'PC端发送wifip2p信息时用户取消', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  BT_RECV_RESPONSE: step('BRR', 'BLE', '蓝牙正式连接，接收手机端返回信息', {
    OK: ['0', '接收手机端返回信息成功'],
    FAILED: ['-1', '接收手机端返回信息失败'],
    CANCEL: ['-90', '接收手机端返回信息时用户取消', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  BT_PARSER_RESPONSE: step('BPR', 'BLE', '蓝牙正式连接，解析手机端返回信息', {
    OK: ['0', '解析手机端返回信息成功'],
    FAILED: ['-1', '解析手机端返回信息失败'],
    CANCEL: ['-90', '解析手机端返回信息时用户取消', NOT_A_FAILURE],
    BUSY: ['-2', '手机端返回占线状态', NOT_A_FAILURE],
    REJECT: ['-3', '手机端返回拒绝状态', NOT_A_FAILURE],
    P2PFAILED: ['-4', '手机端返回P2P连接失败状态'],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  BT_GET_WIFIP2P_IP: step('BGW', 'BLE', '蓝牙正式连接，获取wifip2p配对IP', {
    OK: ['0', '获取wifip2p配对IP成功'],
    FAILED: ['-1', '获取wifip2p配对IP失败'],
    CANCEL: ['-90', '获取wifip2p配对IP时用户取消', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  WLAN_SEND_REQUEST: step('WSR', 'WLAN', '局域网正式连接，PC端发送连接请求协议', {
    OK: ['0', 'PC端发送连接请求协议成功'],
    FAILED: ['-1', 'PC端发送连接请求协议失败'],
    CANCEL: ['-90', 'PC端发送连接请求协议时用户取消', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  WLAN_RECV_RESPONSE: step('WRR', 'WLAN', '局域网正式连接，接收手机端响应', {
    OK: ['0', '接收手机端响应成功'],
    FAILED: ['-1', '接收手机端响应失败'],
    CANCEL: ['-90', '接收手机端响应时用户取消', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
  WLAN_PARSER_RESPONSE: step('WPR', 'WLAN', '局域网正式连接，解析手机端返回信息', {
    OK: ['0', '解析手机端返回信息成功'],
    FAILED: ['-1', '解析手机端返回信息失败'],
    CANCEL: ['-90', '解析手机端返回信息时用户取消', NOT_A_FAILURE],
    BUSY: ['-2', '手机端返回占线状态', NOT_A_FAILURE],
    REJECT: ['-3', '手机端返回拒绝状态', NOT_A_FAILURE],
    PRECONNECT_ERROR: ['-10', '设备未建立预连接或预连接异常'],
  }),
}
