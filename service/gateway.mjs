// An HTTPS proxy that knows only the maker's hosts and terminates TLS as each of them. No request can reach the real
// network through it.

import http from 'node:http'
import https from 'node:https'

// handle(request, response) is called for each decrypted request.
// state of a host: { certificate: kind, connect: 'open' | 'refused' | 'silent' }
export async function openGateway({ hostNames, certificates, handle, onRefusedHost }) {
  const states = new Map(hostNames.map((name) => [name, { certificate: 'valid', connect: 'open' }]))
  const tls = https.createServer(
    {
      SNICallback: (name, done) => {
        try {
          done(null, certificates.context(states.get(name)?.certificate ?? 'valid'))
        } catch (error) {
          done(error)
        }
      },
    },
    handle,
  )
  tls.keepAliveTimeout = 0
  tls.on('tlsClientError', () => {}) // a client that refuses the certificate

  const proxy = http.createServer((_request, response) => response.writeHead(405).end('Only CONNECT is served here.\n'))
  proxy.on('connect', (request, socket, head) => {
    socket.on('error', () => {})
    const [host, port] = request.url.toLowerCase().split(':')
    const state = port === '443' ? states.get(host) : undefined
    if (!state) onRefusedHost(request.url)
    if (!state || state.connect === 'refused') return socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
    if (state.connect === 'silent') return
    socket.setNoDelay(true)
    socket.write('HTTP/1.1 200 Connection established\r\n\r\n')
    if (head.length) socket.unshift(head)
    tls.emit('connection', socket)
  })
  certificates.context('valid')
  await new Promise((ready) => proxy.listen(0, '127.0.0.1', ready))
  return {
    address: `http://127.0.0.1:${proxy.address().port}`,
    states,
    close() {
      proxy.close()
      proxy.closeAllConnections()
      tls.closeAllConnections()
    },
  }
}
