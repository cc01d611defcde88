/** A stand-in for the page of the web build's screen window. It shows no phone: it lists and sends the window messages. */

export const SCREEN_WINDOW_PAGE = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Screen window</title>
<body style="font: 14px system-ui"><h1>Screen window</h1><p>A stand-in. It tells the page that opened it:</p>
<p id="buttons" style="display: grid; gap: 8px"></p><p>It was told:</p><ol id="heard"></ol>
<script>
  const tell = (type, data = {}) => opener.postMessage({ msgEvent: { type, data } }, '*')
  const messages = {
    Connecting: [1],
    Connected: [2, { brand: 'Quor', model: 'X1', versionCode: 48 }],
    Failed: [3, { isNorMal: false }],
    Disconnected: [4],
  }
  for (const [textContent, message] of Object.entries(messages)) {
    buttons.append(Object.assign(document.createElement('button'), { textContent, onclick: () => tell(...message) }))
  }
  onmessage = ({ data: { msgEvent: { type, data } } }) => {
    // The account's record holds its token.
    const shown = type === 6 ? { openId: data.openId } : data
    heard.append(Object.assign(document.createElement('li'), { textContent: type + ' ' + JSON.stringify(shown) }))
    if (type === 11) tell(11, { ...data, feedback: true })
  }
  onpagehide = () => tell(5)
  tell(7)
  tell(12)
</script>`
