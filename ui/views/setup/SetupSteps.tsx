import {
  Check,
  CircleCheck,
  ExternalLink,
  FolderSearch,
  Globe,
  LoaderCircle,
  type LucideIcon,
  ShieldCheck,
} from 'lucide-react'
import { type ComponentProps, type ComponentType, type ReactNode, useState } from 'react'
import { abandonPairing, showPairingPage, startPairing } from '../../actions/account/pairing'
import { askForSimulators } from '../../actions/install/simulator-choice'
import { finishSetup, goToSetupStep } from '../../actions/setup/wizard'
import { translate } from '../../i18n/translate'
import { isConnected } from '../../rules/account/identity'
import { hasPairingFailed, pairingWarning } from '../../rules/account/pairing'
import type { SetupStep } from '../../rules/install/setup-progress'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { SimulatorBadge } from '../catalog/AddonState'

export const useSetupBusy = (): boolean =>
  useHub(({ work, targetChoice }) => work.has('account') || targetChoice !== null)

const useSimulators = () => selectedSimulatorIds(useHub((state) => state.selectedTargets))

export const StepButton = ({ to, disabled, ...props }: ComponentProps<'button'> & { to: SetupStep }) => (
  <Button
    className="button primary"
    {...props}
    disabled={useSetupBusy() || disabled}
    onClick={() => goToSetupStep(to)}
  />
)

type BoxProps = { icon: LucideIcon; title: string; done?: boolean; children: ReactNode }

const Box = ({ icon, title, done, children }: BoxProps) => (
  <div className={done ? 'wizard-box done' : 'wizard-box'}>
    <Icon of={icon} />
    <div>
      <strong>{title}</strong>
      {children}
    </div>
  </div>
)

const SimulatorBadges = () => (
  <span className="simulators">
    {useSimulators().map((id) => (
      <SimulatorBadge key={id} id={id} />
    ))}
  </span>
)

const Welcome = () => (
  <>
    <Box icon={FolderSearch} title={translate('MSFS 2020, MSFS 2024, ou les deux')}>
      <p>{translate('Le Hub détecte les dossiers disponibles. Vous confirmez où vos add-ons seront installés.')}</p>
    </Box>
    <div className="wizard-actions">
      <StepButton to="account">{translate('Commencer')}</StepButton>
    </div>
    <p className="note">{translate('Vous pourrez interrompre cet assistant et le reprendre depuis le menu Aide.')}</p>
  </>
)

const AccountStatus = () => {
  const isLinked = useHub((state) => isConnected(state.hubAccount))
  const authorization = useHub((state) => state.pairing.authorization)
  const isBusy = useSetupBusy()
  if (isLinked) {
    return (
      <Box icon={CircleCheck} done title={translate('Parfait, votre compte est connecté.')}>
        <p>{translate('Vous pouvez passer au choix de vos simulateurs.')}</p>
      </Box>
    )
  }
  if (!authorization) {
    return (
      <Box icon={ShieldCheck} title={translate('La connexion se fait sur le site Talvena')}>
        <p>{translate('Votre mot de passe n’est jamais demandé dans le Hub.')}</p>
      </Box>
    )
  }
  return (
    <Box icon={Globe} title={translate('Validez la connexion dans votre navigateur')}>
      <p>{translate('Revenez ensuite dans le Hub : cette étape se mettra à jour automatiquement.')}</p>
      <div className="wizard-code">
        <output className="user-code" aria-label={translate('Code de connexion')}>
          {authorization.userCode}
        </output>
        <Button className="text-button quiet" disabled={isBusy} onClick={abandonPairing}>
          {translate('Annuler')}
        </Button>
      </div>
      <p className="note">{authorization.verificationUri}</p>
    </Box>
  )
}

/** One primary button serves all three states, so that it keeps the focus while the pairing goes on. */
const AccountStep = () => {
  const isLinked = useHub((state) => isConnected(state.hubAccount))
  const pairing = useHub((state) => state.pairing)
  const isReading = useHub((state) => !state.accountLoaded) && !isLinked
  const isBusy = useSetupBusy() || isReading
  const isWaiting = pairing.authorization !== null
  const busyLabel = isReading ? translate('Vérification en cours…') : translate('Ouverture de la connexion…')
  const connectLabel = isBusy ? busyLabel : translate('Connecter mon compte')
  return (
    <>
      <div role="status">
        <AccountStatus />
      </div>
      {!isLinked && hasPairingFailed(pairing) && <Notice warning role="alert" text={pairingWarning(pairing)} />}
      <div className="wizard-actions">
        <Button
          className="button primary"
          disabled={isBusy}
          onClick={isLinked ? () => goToSetupStep('simulators') : isWaiting ? showPairingPage : startPairing}
        >
          {!isLinked && !isWaiting && <Icon of={isBusy ? LoaderCircle : ExternalLink} turning={isBusy} />}
          {isLinked ? translate('Continuer') : isWaiting ? translate('Rouvrir la page de connexion') : connectLabel}
        </Button>
        {!isLinked && (
          <StepButton className="text-button flush" to="simulators">
            {translate('Continuer sans compte')}
          </StepButton>
        )}
      </div>
    </>
  )
}

const SimulatorsStep = () => {
  const hasSimulators = useSimulators().length > 0
  const isBusy = useSetupBusy()
  const isChoosing = useHub((state) => state.targetChoice !== null)
  const [hasFailed, setFailed] = useState(false)
  const choose = () => {
    setFailed(false)
    askForSimulators().catch(() => setFailed(true))
  }
  return (
    <>
      <div role="status">
        {hasSimulators && (
          <Box icon={CircleCheck} done title={translate('Très bien, votre choix est enregistré.')}>
            <p>
              <SimulatorBadges />
            </p>
          </Box>
        )}
      </div>
      {hasFailed && <Notice warning role="alert" text={translate('Le choix n’a pas pu être enregistré. Réessayez.')} />}
      <div className="wizard-actions">
        <Button className={hasSimulators ? 'button' : 'button primary'} disabled={isBusy} onClick={choose}>
          <Icon of={isChoosing ? LoaderCircle : FolderSearch} turning={isChoosing} />
          {hasSimulators ? translate('Modifier mon choix') : translate('Détecter mes simulateurs')}
        </Button>
        <StepButton className={hasSimulators ? 'button primary' : 'button'} to="ready" disabled={!hasSimulators}>
          {translate('Continuer')}
        </StepButton>
      </div>
      <p className="note">
        {translate(
          'Vous ne voyez pas votre simulateur ? Lancez-le une première fois, fermez-le, puis relancez la détection.',
        )}
      </p>
    </>
  )
}

const Ready = () => {
  const isLinked = useHub((state) => isConnected(state.hubAccount))
  const isBusy = useSetupBusy()
  return (
    <>
      <dl className="wizard-box facts">
        <Fact label="Votre compte">
          {isLinked ? (
            <span className="state ok">
              <Icon of={Check} small />
              {translate('Connecté')}
            </span>
          ) : (
            translate('À connecter plus tard')
          )}
        </Fact>
        <Fact label="Vos simulateurs">
          <SimulatorBadges />
        </Fact>
      </dl>
      <div className="wizard-actions">
        <Button className="button primary" disabled={isBusy} onClick={finishSetup}>
          {translate('Ouvrir le catalogue')}
        </Button>
        {!isLinked && (
          <StepButton className="text-button flush" to="account">
            {translate('Connecter mon compte')}
          </StepButton>
        )}
      </div>
      <p className="note">
        {translate('Votre liste d’installation Talvena sera également prise en compte si votre compte est connecté.')}
      </p>
    </>
  )
}

/** `name` stands in the rail. The texts are translated when shown. */
export const screens: Record<SetupStep, { name: string; title: string; lead: string; Body: ComponentType }> = {
  welcome: {
    name: 'Bienvenue',
    title: 'Bienvenue dans Talvena Hub',
    lead: 'Préparons votre compte et vos simulateurs pour installer vos add-ons.',
    Body: Welcome,
  },
  account: {
    name: 'Votre compte',
    title: 'Connectez votre compte Talvena',
    lead: 'Retrouvez votre bibliothèque, votre liste d’installation et votre accès Korva si vous en avez un.',
    Body: AccountStep,
  },
  simulators: {
    name: 'Vos simulateurs',
    title: 'Choisissez vos simulateurs',
    lead: 'Les dossiers sont détectés automatiquement. Confirmez MSFS 2020, MSFS 2024, ou les deux.',
    Body: SimulatorsStep,
  },
  ready: {
    name: 'Prêt à utiliser le Hub',
    title: 'Tout est prêt pour votre premier add-on',
    lead: 'Choisissez un add-on compatible dans le catalogue. Le Hub vous guidera pour son installation.',
    Body: Ready,
  },
}
