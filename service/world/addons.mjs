// The invented add-ons of the demonstration, in the catalogue's order. Sizes are in kilobytes, and small: what people
// look at are the pictures and the texts.

import { aircraft } from './aircraft.mjs'
import { liveries } from './liveries.mjs'
import { scenery } from './scenery.mjs'
import { utilities } from './utilities.mjs'

const typed = (type, addons) => addons.map((addon) => ({ type, ...addon }))
const kinds = [
  typed('scenery', scenery),
  typed('aircraft', aircraft),
  typed('livery', liveries),
  typed('utility', utilities),
]

// One of each kind in turn, so that every page of the catalogue has some of everything.
export const addons = Array.from({ length: Math.max(...kinds.map((kind) => kind.length)) }, (_, i) =>
  kinds.map((kind) => kind[i]),
)
  .flat()
  .filter(Boolean)
