/** What a link to a version under review leads to. */
import type { ReviewerCandidatesResult } from '../../bridge/records'
import { translate } from '../../i18n/translate'

export type PrivateLinkNotice = {
  status: 'loading' | 'opened' | 'missing' | 'waiting' | 'forbidden' | 'error'
  message: string
}

/** `channel` is undefined without a connected account. */
export const privateLinkOutcome = (candidateId: string, channel?: ReviewerCandidatesResult): PrivateLinkNotice => {
  const notice = (status: PrivateLinkNotice['status'], message: string) => ({ status, message })
  switch (channel?.status) {
    case undefined:
      return notice(
        'waiting',
        translate(
          'Reliez le Hub à votre compte administrateur Talvena pour ouvrir cette version de test. Le lien est conservé pendant la connexion.',
        ),
      )
    case 'disconnected':
      return notice(
        'waiting',
        translate('La connexion au compte doit être rétablie pour ouvrir cette version de test. Le lien est conservé.'),
      )
    case 'forbidden':
      return notice(
        'forbidden',
        translate(
          'Ce compte n’est pas autorisé à accéder au canal privé. Utilisez un compte administrateur Talvena autorisé à tester les add-ons.',
        ),
      )
    case 'available': {
      const addon = channel.candidates.find((candidate) => candidate.candidateId === candidateId)?.addon
      return addon
        ? notice('opened', translate`${addon.title} · version ${addon.version} : version de test sélectionnée.`)
        : notice(
            'missing',
            translate(
              'Cette version de test n’est plus disponible dans votre canal privé. Elle a peut-être été remplacée ou retirée.',
            ),
          )
    }
    default:
      return notice(
        'error',
        translate('Le canal privé ne peut pas être chargé pour le moment. Réessayez dans quelques instants.'),
      )
  }
}
