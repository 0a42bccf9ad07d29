// The parts that scenes share, as SVG text. `p` is a palette and `r` a random generator.

import { bar, clipped, curve, disc, faint, group, H, mix, n, poly, random, shape, W } from './draw.mjs'

export const stops = (list) =>
  list.map(([at, colour, o = 1]) => `<stop offset="${at}" stop-color="${colour}" stop-opacity="${o}"/>`).join('')

export function sky(p, r, horizon, sunX) {
  let out =
    `<linearGradient id="sky" x2="0" y2="1">${stops([
      [0, p.sky[0]],
      [0.62, p.sky[1]],
      [1, p.sky[2]],
    ])}</linearGradient>` +
    `<radialGradient id="halo">${stops([
      [0, p.sun, 0.5],
      [0.35, p.sun, 0.2],
      [0.7, p.sun, 0.05],
      [1, p.sun, 0],
    ])}</radialGradient>` +
    bar(0, 0, W, horizon + 40, 'url(#sky)')
  const star = random('stars')
  for (let i = 0; p.stars && i < 46; i++) {
    const [x, y, size] = [star.between(0, W), star.between(0, horizon * 0.6), star.between(0.6, 1.6)]
    out += disc(x, y, size, '#fff', faint(n(star.between(0.2, 0.8))))
  }
  const height = r.between(60, 120)
  const [y, size] = p.moon ? [horizon * 0.3, 22] : [horizon - height, 40]
  return out + disc(sunX, y, size * 6, 'url(#halo)') + disc(sunX, y, size, p.sun)
}

// Folded peaks. side = 1: the shade lies to the right.
export function peaks(r, id, { base, height, step, fill, shade, snow, side = 1 }) {
  const ridge = [],
    tops = []
  for (let x = -step; x < W + step * 1.5; x += step * r.between(0.75, 1.25)) {
    const top = base - height * r.between(0.55, 1),
      valley = x + step * r.between(0.42, 0.58)
    tops.push([x, top])
    ridge.push([x, top])
    ridge.push([x + (valley - x) * r.between(0.3, 0.5), top + (base - top) * r.between(0.18, 0.34)])
    ridge.push([valley, base - height * r.between(0.12, 0.34)])
    ridge.push([valley + step * r.between(0.14, 0.24), base - height * r.between(0.36, 0.5)])
  }
  const outline = poly([[-step * 2, base + 260], ...ridge, [W + step * 2, base + 260]])
  let folds = ''
  for (const [x, y] of tops) {
    const h = base - y,
      at = (across, down) => [x + side * across, y + down]
    folds += shape(
      poly([
        at(0, -2),
        at(h * 0.1, h * 0.3),
        at(-h * 0.07, h * 0.5),
        at(h * 0.14, h * 0.74),
        at(-h * 0.05, h + 60),
        at(step * 0.8, h + 60),
        at(step * 0.5, h * 0.5),
      ]),
      shade,
    )
    if (!snow) continue
    const edge = [-0.5, -0.3, -0.16, 0, 0.14, 0.3, 0.5].map((k, i) => [x + k * h * 0.7, y + h * (i % 2 ? 0.2 : 0.36)])
    const shadedEdge = side > 0 ? edge.slice(4) : edge.slice(0, 3).reverse()
    folds += shape(poly([[x, y - 4], ...edge]), snow)
    folds += shape(poly([[x, y - 4], at(h * 0.06, h * 0.2), ...shadedEdge]), mix(snow, shade, 0.4))
  }
  return shape(outline, fill) + clipped(id, outline, folds)
}

export function forest(r, base, height, fill, tree) {
  const a = r.between(0, 6),
    b = r.between(0, 6)
  const y = (x) => base - height * (0.5 + 0.32 * Math.sin(x / 150 + a) + 0.18 * Math.sin(x / 61 + b))
  let d = `M0 ${H}V${n(y(0))}`
  for (let x = 0; x < W; ) {
    const w = tree * r.between(0.6, 1.1),
      clearing = r.next() < 0.12 ? tree * r.between(1, 4) : 0
    d += `L${n(x)} ${n(y(x))}L${n(x + w / 2)} ${n(y(x) - w * r.between(1.5, 2.6))}L${n(x + w)} ${n(y(x + w))}`
    x += w + clearing
  }
  return shape(`${d}L${W} ${n(y(W))}V${H}Z`, fill)
}

export function cloud(r, x, y, w, fill, opacity = 1) {
  // round heaps on a flat base
  const count = r.whole(3, 5)
  let out = ''
  for (let i = 0; i < count; i++) {
    const t = (i + 0.5) / count,
      size = w * (0.1 + 0.13 * Math.sin(Math.PI * t)) * r.between(0.8, 1.25)
    out += disc(x - w / 2 + w * t, y - size * 0.55, size, fill)
  }
  return `<g opacity="${opacity}">${out}${bar(x - w * 0.56, y - w * 0.075, w * 1.12, w * 0.075, fill, ` rx="${n(w * 0.0375)}"`)}</g>`
}

// ---- the land under an aircraft seen from above ---------------------------------------------------------

export const lands = {
  fields(p, r) {
    const tones = [0.05, 0.2, 0.35, 0.5].flatMap((t) => [mix(p.ground, p.sky[2], t), mix(p.ground, p.near, t * 0.5)])
    const turn = r.between(-24, 24)
    let out = ''
    for (let x = -520; x < 760; ) {
      const w = r.between(70, 190)
      for (let y = -460; y < 460; ) {
        const h = r.between(60, 170)
        out += bar(x, y, w - 3, h - 3, r.pick(tones))
        y += h
      }
      x += w
    }
    return bar(0, 0, W, H, mix(p.ground, p.near, 0.35)) + group(out, `translate(${W / 2} ${H / 2}) rotate(${n(turn)})`)
  },
  coast(p) {
    const beyond = (offset) => {
      const points = [
        [-80, H + 80],
        [-80, 330 + offset],
      ]
      for (let i = 0; i <= 7; i++) points.push([i * 150, 300 + offset - i * 26 + 46 * Math.sin(i * 1.7 + 1)])
      return curve([...points, [W + 120, H + 80]])
    }
    return (
      bar(0, 0, W, H, mix(p.water, p.near, 0.22)) +
      shape(beyond(-74), p.water) +
      shape(beyond(-34), mix(p.water, p.sky[2], 0.4)) +
      shape(beyond(0), mix(p.sky[2], '#f4dfb4', 0.5)) +
      shape(beyond(26), p.ground) +
      shape(beyond(110), mix(p.ground, p.near, 0.22))
    )
  },
  clouds(p, r) {
    let out = bar(0, 0, W, H, mix(p.sky[0], p.sky[1], 0.35))
    for (let i = 0; i < 9; i++) {
      const x = r.between(-40, W),
        y = r.between(20, H),
        w = r.between(190, 420)
      out += cloud(r, x + 26, y + 34, w, p.near, 0.12) + cloud(r, x, y, w, mix(p.sky[2], '#ffffff', 0.6), 0.92)
    }
    return out
  },
}
