// A certificate authority made at start, the certificate of the maker's hosts, and the wrong ones that tests ask for.

import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createSecureContext } from 'node:tls'

const configuration = (names) => `
[req]
distinguished_name = name
[name]
[authority]
basicConstraints = critical, CA:TRUE
keyUsage = critical, keyCertSign, cRLSign
subjectKeyIdentifier = hash
[server]
basicConstraints = critical, CA:FALSE
keyUsage = critical, digitalSignature
extendedKeyUsage = serverAuth
subjectAltName = ${names.map((name) => `DNS:${name}`).join(', ')}
`

export function createCertificates(folder, hostNames) {
  const file = (name) => join(folder, name)

  function certificate(name, { extensions = 'server', names = hostNames, issuer }) {
    writeFileSync(file(`${name}.conf`), configuration(names))
    const signedBy = issuer ? ['-CA', file(`${issuer}.pem`), '-CAkey', file(`${issuer}.key`)] : []
    const request = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -sha256 -days 30'.split(' ')
    const content = ['-config', file(`${name}.conf`), '-extensions', extensions, '-subj', `/CN=Talvena test ${name}`]
    const output = ['-keyout', file(`${name}.key`), '-out', file(`${name}.pem`)]
    execFileSync('openssl', [...request, ...content, ...output, ...signedBy], { stdio: ['ignore', 'ignore', 'pipe'] })
  }

  const creators = {
    valid: () => certificate('valid', { issuer: 'authority' }),
    'other-host': () => certificate('other-host', { issuer: 'authority', names: ['another.example.org'] }),
    'unknown-authority': () => {
      certificate('stranger', { extensions: 'authority' })
      certificate('unknown-authority', { issuer: 'stranger' })
    },
  }
  const contexts = new Map()

  certificate('authority', { extensions: 'authority' })
  return {
    authorityFile: file('authority.pem'),
    context(kind) {
      if (!contexts.has(kind)) {
        creators[kind]()
        contexts.set(
          kind,
          createSecureContext({ key: readFileSync(file(`${kind}.key`)), cert: readFileSync(file(`${kind}.pem`)) }),
        )
      }
      return contexts.get(kind)
    },
  }
}
