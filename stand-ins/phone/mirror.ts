/** The phone's mirror service: screen and control sockets and the files dropped on the picture. It sends no video. */
import type { WebSocket } from 'ws'
import type { PhoneRequest, Reply } from './routes.ts'
import type { PhoneFacts } from './state.ts'

export function answerMirrorRequest({ path }: PhoneRequest): Reply {
  return { status: ['/pc_file_manager/drop_files_info', '/upload/web_drop_file_to_phone'].includes(path) ? 200 : 404 }
}

export function acceptScreen(socket: WebSocket, { baseInfo }: PhoneFacts) {
  socket.on('message', (data) => {
    if (!String(data).startsWith('SCREEN_START:')) return
    const size = { video_width: baseInfo.widthPixels, video_height: baseInfo.heightPixels }
    socket.send(`DEVICE_INFO:${JSON.stringify(size)}`)
  })
}
