import './setup.css'
import { ArrowLeft, Check } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { cancelSetupPairing, wizard } from '../../actions/setup/wizard'
import { translate } from '../../i18n/translate'
import { useStore } from '../../lib/store'
import { type SetupStep, setupSteps } from '../../rules/install/setup-progress'
import { navigateTo } from '../../state/navigation'
import brandImage from '../../theme/art/128x128.png'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { StepButton, screens, useSetupBusy } from './SetupSteps'

const Rail = ({ position }: { position: number }) => (
  <section className="wizard-rail" aria-label={translate('Étapes de préparation')}>
    <div className="brand">
      <img src={brandImage} alt="" />
      <strong>Talvena Hub</strong>
    </div>
    <ol>
      {setupSteps.map((step, index) => (
        <li
          key={step}
          className={index < position ? 'complete' : undefined}
          aria-current={index === position ? 'step' : undefined}
        >
          <span>{index < position ? <Icon of={Check} small /> : index + 1}</span>
          <span>{translate(screens[step].name)}</span>
        </li>
      ))}
    </ol>
    <p>{translate('Vos choix restent modifiables dans les paramètres.')}</p>
  </section>
)

const Screen = ({ step }: { step: SetupStep }) => {
  const { title, lead, Body } = screens[step]
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => heading.current?.focus({ preventScroll: true }), [])
  return (
    <>
      <h2 ref={heading} className="headline" tabIndex={-1}>
        {translate(title)}
      </h2>
      <p>{translate(lead)}</p>
      <Body />
    </>
  )
}

export const SetupView = () => {
  const step = useStore(wizard, (state) => state.step)
  const isBusy = useSetupBusy()
  const position = setupSteps.indexOf(step)
  const previous = setupSteps[position - 1]
  useEffect(() => cancelSetupPairing, [])
  return (
    <section className="wizard panel">
      <Rail position={position} />
      <div className="wizard-step">
        <p className="eyebrow">
          {translate('Premiers pas')} · {position + 1} / {setupSteps.length}
        </p>
        <Screen key={step} step={step} />
        <footer className="wizard-foot">
          {previous && (
            <StepButton className="text-button quiet flush" to={previous}>
              <Icon of={ArrowLeft} small />
              {translate('Retour')}
            </StepButton>
          )}
          <Button className="text-button quiet flush" disabled={isBusy} onClick={() => navigateTo('dashboard')}>
            {translate('Terminer plus tard')}
          </Button>
        </footer>
      </div>
    </section>
  )
}
