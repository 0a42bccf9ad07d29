// Digests, canonical JSON (RFC 8785) and Ed25519 signatures as the maker makes them.

import { createHash, createPrivateKey, createPublicKey, hash, sign } from 'node:crypto'
import { settings } from './settings.mjs'

export const sha256 = (bytes) => hash('sha256', bytes)

export function sha256OfChunks(chunks) {
  const digest = createHash('sha256')
  for (const chunk of chunks) digest.update(chunk)
  return digest.digest('hex')
}

// JavaScript sorts strings by UTF-16 units and writes numbers and strings exactly as RFC 8785 asks.
export function canonicalJson(value) {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`
  if (value === null || typeof value !== 'object') return JSON.stringify(value)
  const members = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort()
  return `{${members.map((key) => `${JSON.stringify(key)}:${canonicalJson(value[key])}`).join(',')}}`
}

// The published test keys of RFC 8032, section 7.1. Their secrets are known to everybody: they protect nothing.
const seeds = {
  catalog: '9d61b19deffd5a60ba844af492ec2cc44449c5697b326919703bac031cae7f60',
  update: '4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb',
  stranger: 'c5aa8df43f9f837bedb7442f31dcb7b166d38535076f094b85ce3a2e0b4458f7',
}
const keyFromSeed = (seed) =>
  createPrivateKey({ key: Buffer.from(`302e020100300506032b657004220420${seed}`, 'hex'), format: 'der', type: 'pkcs8' })
const keys = Object.fromEntries(Object.entries(seeds).map(([name, seed]) => [name, keyFromSeed(seed)]))
const keyIds = { catalog: settings.catalogKey.id, update: settings.updateKey.id, stranger: 'stranger-test-key' }

for (const [name, { publicKey }] of [
  ['catalog', settings.catalogKey],
  ['update', settings.updateKey],
]) {
  const known = createPublicKey(keys[name]).export({ format: 'der', type: 'spki' }).toString('base64')
  if (publicKey !== known)
    throw new Error(`The ${name} key of the settings is not the test key that this service signs with.`)
}

export function signature(payload, keyName = 'catalog', changes = {}) {
  const bytes = canonicalJson(payload)
  return {
    algorithm: 'Ed25519',
    canonicalization: 'RFC8785',
    keyId: keyIds[keyName],
    signedPayloadSha256: sha256(bytes),
    value: sign(null, Buffer.from(bytes), keys[keyName]).toString('base64'),
    ...changes,
  }
}
