import './theme/base.css'
import './theme/controls.css'
import './theme/states.css'
import './theme/surfaces.css'
import './app/frame.css'
import './app/overlays.css'
import './theme/notices.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { HubApp } from './app/HubApp'
import './theme/accessibility.css'
import { syncWindowTheme } from './theme/window-theme'

syncWindowTheme()

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <HubApp />
    </StrictMode>,
  )
}
