// The private channel: versions that reviewers test before they are published, their tickets and the signed receipts.

import { createPublicKey, randomBytes, randomUUID, verify } from 'node:crypto'
import { accountHosts, activeDeviceOf, api } from './accounts.mjs'
import { bodyOf, document, HttpError, json, membersOf, validate } from './responses.mjs'
import { route } from './routes.mjs'
import { origin } from './settings.mjs'
import { checkSignedUrl, signUrl } from './signed-urls.mjs'
import { canonicalJson, sha256 } from './signing.mjs'
import { candidates } from './world/candidates.mjs'
import { uuid } from './world/identity.mjs'
import { makePackage, simulatorOf } from './world/package.mjs'
import { picture } from './world/pictures.mjs'
import { release } from './world/release.mjs'
import { withFixedSpaces } from './world/texts.mjs'

const ticketLifetime = 240_000
const receiptLifetime = 12 * 3_600_000
const pictureWidth = 1280

function prepare(addon, catalog) {
  const made = release(addon)
  const id = (...names) => uuid('candidate', addon.slug, addon.version, ...names)
  const identities = { candidateId: id(), submissionId: id('submission'), revisionId: id('revision') }
  const manifestArtifactId = id('manifest')
  const { archive, manifest } = makePackage(made, { ...identities, manifestArtifactId })
  const bytes = Buffer.concat(archive)
  const published = catalog.offered(made.addonId)?.payload
  return {
    made,
    bytes,
    identities,
    addon: { id: made.addonId, versionId: made.addonVersionId, title: made.name, version: made.version },
    files: {
      artifactId: id('package'),
      sha256: sha256(bytes),
      byteSize: bytes.length,
      profile: made.profile,
      manifestArtifactId,
      manifestSha256: sha256(manifest),
      manifestByteSize: Buffer.byteLength(manifest),
    },
    predecessor: published
      ? {
          versionId: published.packageIdentity.addonVersionId,
          version: published.packageIdentity.version,
          publicationId: published.publicationId,
          artifactId: published.sourceCandidate.artifactId,
          sha256: published.packageSha256,
          byteSize: published.packageByteSize,
        }
      : null,
    pictures: made.pictures.map((drawing, i) => ({ id: id('picture', i), drawing })),
  }
}

export function createReviews(account, clock, catalog) {
  const prepared = new Map() // made when the channel is first opened
  function all() {
    if (!prepared.size)
      for (const addon of candidates) {
        const candidate = prepare(addon, catalog)
        prepared.set(candidate.identities.candidateId, candidate)
      }
    return prepared
  }
  // Its predecessor is the version that the catalogue offers now.
  function offer(changes) {
    const candidate = prepare({ ...catalog.latestRelease(changes.slug), ...changes }, catalog)
    all().set(candidate.identities.candidateId, candidate)
    return { ...candidate.identities, addon: candidate.addon, package: candidate.files }
  }
  // What the account remembers of a candidate: its state, and one binding for each test run.
  const reviewOf = (candidateId) =>
    (account.reviews[candidateId] = { status: 'not-tested', runs: {}, ...account.reviews[candidateId] })

  function reviewer(request) {
    const device = activeDeviceOf(account, clock, request)
    if (!account.reviewer) throw new HttpError(403, 'REVIEWER_ROLE_REQUIRED')
    return device
  }

  function find({ candidateId }) {
    const candidate = all().get(candidateId)
    if (!candidate) throw new HttpError(404, 'REVIEW_CANDIDATE_NOT_FOUND')
    if (reviewOf(candidateId).withdrawn) throw new HttpError(410, 'CANDIDATE_WITHDRAWN', 'La version a été retirée.')
    return candidate
  }

  function list(request) {
    reviewer(request)
    const shown = [...all().values()].filter(({ identities }) => !reviewOf(identities.candidateId).withdrawn)
    return json({
      data: {
        schemaVersion: 'hub-reviewer-channel-2',
        candidates: shown.map(({ made, identities, addon, files, predecessor, pictures }) => ({
          ...identities,
          addon,
          package: files,
          predecessor,
          builtAt: new Date(Math.min(Date.parse(made.updatedAt), clock.now())).toISOString(), // a Hub refuses future dates
          testStatus: reviewOf(identities.candidateId).status,
          presentation:
            request.query.get('presentation') === '1'
              ? {
                  summary: made.summary,
                  description: withFixedSpaces(made.fr),
                  author: made.author,
                  type: made.type,
                  compatibility: [...new Set(made.targets.map(simulatorOf))],
                  targets: made.targets,
                  installNotes: made.notes ?? '',
                  screenshots: pictures.map(({ id, drawing }, i) => ({
                    id,
                    altText: drawing[3],
                    caption: drawing[3],
                    isPrimary: i === 0,
                    width: pictureWidth,
                    height: (pictureWidth * 9) / 16,
                  })),
                }
              : null,
        })),
      },
    })
  }

  async function image(request) {
    reviewer(request)
    const found = find(request).pictures.find(({ id }) => id === request.pictureId)
    if (!found) throw new HttpError(404, 'REVIEW_IMAGE_NOT_FOUND')
    const [scene, palette, seed] = found.drawing
    const bytes = await picture({ scene, palette, seed }, pictureWidth, 'png')
    return json({ data: { dataUrl: `data:image/png;base64,${bytes.toString('base64')}` } })
  }

  function ticket(request) {
    const device = reviewer(request)
    const { identities, addon, files, predecessor } = find(request)
    const { candidateId } = identities
    const { schemaVersion, nativeRunId, deviceKeyId } = membersOf(request, [
      'schemaVersion',
      'nativeRunId',
      'deviceKeyId',
    ])
    validate(schemaVersion === 'hub-reviewer-ticket-request-2', 'schemaVersion')
    if (deviceKeyId !== device.keyId) throw new HttpError(409, 'REVIEW_DEVICE_KEY_MISMATCH')
    const { runs } = reviewOf(candidateId)
    runs[nativeRunId] ??= {
      reviewTicketId: randomUUID(),
      receiptNonce: randomBytes(32).toString('base64url'),
      receiptExpiresAt: new Date(clock.now() + receiptLifetime).toISOString(),
    }
    const run = runs[nativeRunId]
    if (run.acknowledgement) throw new HttpError(409, 'REVIEW_NATIVE_RUN_ALREADY_USED')
    if (Date.parse(run.receiptExpiresAt) <= clock.now()) throw new HttpError(410, 'REVIEW_TICKET_EXPIRED')
    const expires = clock.now() + ticketLifetime
    const { reviewTicketId, receiptNonce, receiptExpiresAt } = run
    return json({
      data: {
        schemaVersion: 'hub-reviewer-download-ticket-2',
        ...identities,
        addon,
        ...files,
        reviewTicketId,
        receiptNonce,
        receiptExpiresAt,
        nativeRunId,
        predecessor,
        downloadUrl: signUrl(origin.reviews, `/candidates/${candidateId}/${files.sha256}.tvpkg`, {
          expires: Math.floor(expires / 1000),
        }),
        expiresAt: new Date(expires).toISOString(),
      },
    })
  }

  function send(request) {
    checkSignedUrl(request, clock)
    return document(request, find(request).bytes, { type: 'application/octet-stream' })
  }

  function receive(request) {
    const device = reviewer(request)
    const { identities, addon, files } = find(request)
    const { candidateId } = identities
    const { nativeSignature, ...receipt } = bodyOf(request)
    const signedText = canonicalJson(receipt)
    const key = createPublicKey({ key: Buffer.from(device.publicKey, 'base64'), format: 'der', type: 'spki' })
    const genuine = verify(
      'sha256',
      Buffer.from(signedText),
      { key, dsaEncoding: 'ieee-p1363' },
      Buffer.from(nativeSignature ?? '', 'base64url'),
    )
    validate(genuine && receipt.deviceId === device.id && receipt.deviceKeyId === device.keyId, 'signature')
    const review = reviewOf(candidateId)
    const run = review.runs[receipt.nativeRunId]
    validate(
      run && receipt.reviewTicketId === run.reviewTicketId && receipt.receiptNonce === run.receiptNonce,
      'binding',
    )
    const expected = {
      ...identities,
      addonId: addon.id,
      addonVersionId: addon.versionId,
      version: addon.version,
      ...files,
    }
    for (const [name, value] of Object.entries(expected)) validate(receipt[name] === value, name)

    const receiptSha256 = sha256(signedText) // a receipt sent again has a new signature but the same content
    if (run.acknowledgement) {
      if (run.acknowledgement.receiptSha256 !== receiptSha256)
        throw new HttpError(409, 'REVIEW_NATIVE_RUN_ALREADY_USED')
      return json({ data: run.acknowledgement })
    }
    if (Date.parse(run.receiptExpiresAt) <= clock.now()) throw new HttpError(410, 'REVIEW_RECEIPT_EXPIRED')
    const approvalEligible = run === Object.values(review.runs).at(-1)
    if (approvalEligible) review.status = 'passed'
    run.acknowledgement = {
      status: 'recorded',
      candidateId,
      receiptSha256,
      receiptArtifactId: randomUUID(),
      receiptArtifactSha256: sha256(request.body),
      nativeRunId: receipt.nativeRunId,
      approvalEligible,
    }
    return json({ data: run.acknowledgement })
  }

  const path = `${api}/reviewer-candidates`
  const routes = [
    route('GET', accountHosts, path, list),
    route('GET', accountHosts, `${path}/:candidateId/images/:pictureId`, image),
    route('POST', accountHosts, `${path}/:candidateId/download-ticket`, ticket),
    route('POST', accountHosts, `${path}/:candidateId/receipt`, receive),
    route('GET', ['reviews'], '/candidates/:candidateId/:digest.tvpkg', send),
  ]
  return { routes, offer }
}
