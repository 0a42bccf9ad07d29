import './theme/shared.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { HubApp } from './app/HubApp'
import { ignoreSecondClicks } from './app/second-clicks'
import './theme/accessibility.css'
import { syncWindowTheme } from './theme/window-theme'

syncWindowTheme()
ignoreSecondClicks()

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <HubApp />
    </StrictMode>,
  )
}
