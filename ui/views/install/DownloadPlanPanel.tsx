import './download-plan.css'
import { ExternalLink } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { discoverKorva, setConcurrencyPreference } from '../../actions/install/download-plan'
import { formatTransferRate } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import {
  downloadPlans,
  downloadPlanUnavailable,
  effectiveDownloadPlan,
  isDownloadPolicyEnabled,
  parseConcurrency,
  planTexts,
} from '../../rules/install/download-plan'
import { isFirstSync } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fold } from '../../widgets/Fold'
import { Icon } from '../../widgets/Icon'

const ConcurrencySetting = () => {
  const saved = useHub((state) => state.concurrencyPreference)
  const [draft, setDraft] = useState<{ of: number; text: string; isRefused?: boolean }>()
  const id = useId()
  const { text, isRefused } = draft?.of === saved ? draft : { text: String(saved), isRefused: false }
  const value = parseConcurrency(text)
  const save = (event: FormEvent) => {
    event.preventDefault()
    if (!value || value === saved) return
    setDraft(setConcurrencyPreference(value) ? undefined : { of: saved, text, isRefused: true })
  }
  const problem = value
    ? isRefused && translate('Ce réglage n’a pas pu être enregistré sur cet ordinateur. Réessayez.')
    : translate('Choisissez un nombre entier supérieur ou égal à 1.')
  return (
    <form className="concurrency" noValidate onSubmit={save}>
      <label htmlFor={id}>{translate('Téléchargements simultanés sur ce PC')}</label>
      <input
        id={id}
        className="field"
        type="number"
        min={1}
        step={1}
        value={text}
        aria-invalid={!value}
        aria-describedby={`${id}-help`}
        onChange={(event) => setDraft({ of: saved, text: event.target.value })}
      />
      <Button type="submit" className="button" disabled={!value || value === saved}>
        {translate('Enregistrer')}
      </Button>
      {problem && (
        <p className="state error" role="alert">
          {problem}
        </p>
      )}
      <p id={`${id}-help`} className="note">
        {translate(
          'Adaptez ce réglage à votre connexion et à votre PC. Il ne limite pas votre abonnement Korva. Les opérations déjà en cours continuent.',
        )}
      </p>
    </form>
  )
}

type PlanProps = { compact?: boolean; onConnect?: () => void; onOpenKorva?: () => void }

const Conditions = ({ compact, onConnect, onOpenKorva = discoverKorva }: PlanProps) => {
  const plan = effectiveDownloadPlan(useHub((state) => state.hubAccount))
  const { label, rate, concurrency } = planTexts(plan)
  const memberRate = formatTransferRate(downloadPlans.member.maxBytesPerSecond)
  const setting = compact ? (
    <Fold title={translate('Régler les téléchargements simultanés')}>
      <ConcurrencySetting />
    </Fold>
  ) : (
    <ConcurrencySetting />
  )
  return (
    <>
      <strong>{label}</strong>
      <p>
        {rate} · {concurrency}
      </p>
      {!compact && (
        <p className="note">{translate('Installation, mises à jour et file d’attente incluses gratuitement.')}</p>
      )}
      {plan.tier === 'guest' && !onConnect && (
        <p className="note">
          {translate('Un compte gratuit permet de télécharger jusqu’à ')}
          {memberRate}.
        </p>
      )}
      {plan.tier === 'guest' && onConnect && (
        <button type="button" className="text-button flush" onClick={onConnect}>
          {translate('Relier mon compte gratuit · ')}
          {memberRate}
        </button>
      )}
      {plan.tier === 'korva' ? (
        setting
      ) : (
        <button type="button" className="text-button flush" onClick={onOpenKorva}>
          {translate('Découvrir Korva')}
          <Icon of={ExternalLink} small />
        </button>
      )}
    </>
  )
}

/** The account's download conditions. Nothing when the service applies none. */
export const DownloadPlanPanel = (props: PlanProps) => {
  const account = useHub((state) => state.hubAccount)
  const isChecking = useHub(isFirstSync)
  if (!isDownloadPolicyEnabled(account)) return null
  return (
    <section className="plan" aria-label={translate('Conditions de téléchargement')}>
      {downloadPlanUnavailable(account) ? (
        <>
          <strong>{translate('Droits de téléchargement à vérifier')}</strong>
          <p>
            {translate(
              isChecking
                ? 'Vérification en cours…'
                : 'Les conditions de votre compte sont momentanément indisponibles. Synchronisez votre compte depuis les paramètres pour les actualiser.',
            )}
          </p>
          <p className="note">{translate('Vos installations locales restent accessibles.')}</p>
        </>
      ) : (
        <Conditions {...props} />
      )}
    </section>
  )
}
