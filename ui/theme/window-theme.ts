import { isNativeRuntime, setWindowTheme } from '../bridge/host'
import { type AppearancePreference, appearanceStore } from './appearance-store'

/** Keeps the window's frame in the colours of the page. "auto" leaves it to the system, as the page does. */
export const syncWindowTheme = (): void => {
  if (!isNativeRuntime()) return
  let sent: AppearancePreference | undefined
  const send = () => {
    const preference = appearanceStore().getSnapshot()
    if (preference === sent) return
    sent = preference
    setWindowTheme(preference === 'auto' ? null : preference).catch(() => {
      console.warn('The window appearance could not be updated.')
    })
  }
  appearanceStore().subscribe(send)
  send()
}
