// The files of the invented add-ons: small simulator packages with a realistic layout.

import { noiseBytes } from './identity.mjs'

const folderWord = (text) => text.normalize('NFD').replace(/[^A-Za-z0-9]+/g, '')
const config = (title, sections) =>
  `; ${title}\n${Object.entries(sections)
    .map(
      ([name, lines]) =>
        `\n[${name}]\n${Object.entries(lines)
          .map(([key, value]) => `${key} = ${value}\n`)
          .join('')}`,
    )
    .join('')}`
const kilobyte = 1024

// A reviewed script and a reviewed WebAssembly module (the smallest valid one). Only version 2 profiles may contain them.
const reviewed = {
  script: (path, name) => ({
    path,
    reviewed: 'script',
    data: `// ${name}\nexport const refresh = hud => hud.draw(Date.now())\n`,
  }),
  webassembly: (path) => ({ path, reviewed: 'webassembly', data: Buffer.from('0061736d01000000', 'hex') }),
}

const generators = {
  aircraft({ slug, name, author, active, size }) {
    const folder = `SimObjects/Airplanes/${folderWord(name)}`
    const texture = `${folder}/texture`
    const skins = Array.from(
      { length: 4 },
      (_, i) => `${texture}/${folderWord(name).toUpperCase()}_${i + 1}_ALBD.PNG.DDS`,
    )
    return [
      {
        path: `${folder}/aircraft.cfg`,
        data: config(name, {
          VERSION: { major: 1, minor: 0 },
          GENERAL: { atc_type: `"${name}"`, category: '"Airplane"' },
          'FLTSIM.0': { title: `"${name}"`, ui_createdby: `"${author}"` },
        }),
      },
      {
        path: `${folder}/engines.cfg`,
        data: config(name, { GENERALENGINEDATA: { engine_type: 0, fuel_flow_scalar: 1 } }),
      },
      {
        path: `${folder}/flight_model.cfg`,
        data: config(name, { WEIGHT_AND_BALANCE: { empty_weight: 1640, max_gross_weight: 2550 } }),
      },
      {
        path: `${folder}/model/${folderWord(name)}.gltf`,
        data: JSON.stringify({
          asset: { version: '2.0', generator: author },
          scenes: [{ nodes: [0] }],
          nodes: [{ name }],
        }),
      },
      { path: `${folder}/model/${folderWord(name)}.bin`, data: noiseBytes(`${slug} model`, size * 0.3) },
      { path: `${texture}/texture.cfg`, data: config(name, { fltsim: { 'fallback.1': '..\\..\\..\\..\\texture' } }) },
      ...skins.map((path) => ({ path, data: noiseBytes(slug + path, size * 0.175) })),
      ...(active
        ? [
            reviewed.script(`html_ui/Pages/VCockpit/Instruments/${folderWord(name)}/panel.js`, name),
            reviewed.webassembly(`${folder}/panel/${folderWord(name)}.wasm`),
          ]
        : []),
    ]
  },

  scenery({ slug, name, author, size }) {
    const place = slug.replaceAll('-', '_')
    return [
      { path: `scenery/${folderWord(author)}/${place}.bgl`, data: noiseBytes(`${slug} scenery`, size * 0.2) },
      {
        path: `scenery/${folderWord(author)}/modèles/${place}_bâtiments.bgl`,
        data: noiseBytes(`${slug} buildings`, size * 0.3),
      },
      {
        path: `scenery/${folderWord(author)}/texture/${place}_runway.dds`,
        data: noiseBytes(`${slug} runway`, size * 0.3),
      },
      {
        path: `scenery/${folderWord(author)}/texture/${place}_ground.dds`,
        data: noiseBytes(`${slug} ground`, size * 0.2),
      },
      { path: `ContentInfo/${slug}/lisez-moi.txt`, data: `${name}\n${author}\n` },
    ]
  },

  livery({ slug, name, author, size, dependencies: [{ label = 'Sterne 600' } = {}] }) {
    const folder = `SimObjects/Airplanes/${folderWord(name)}`
    const base = `..\\${folderWord(label)}`
    return [
      {
        path: `${folder}/aircraft.cfg`,
        data: config(name, {
          VARIATION: { base_container: `"${base}"` },
          'FLTSIM.0': { title: `"${name}"`, ui_variation: `"${name}"`, ui_createdby: `"${author}"` },
        }),
      },
      {
        path: `${folder}/TEXTURE.${folderWord(slug)}/texture.cfg`,
        data: config(name, { fltsim: { 'fallback.1': `..\\${base}\\texture` } }),
      },
      { path: `${folder}/TEXTURE.${folderWord(slug)}/FUSELAGE_ALBD.PNG.DDS`, data: noiseBytes(slug, size) },
    ]
  },

  utility({ slug, name, active, size }) {
    const panel = `html_ui/InGamePanels/${folderWord(name)}`
    return [
      { path: `InGamePanels/${slug}.spb`, data: noiseBytes(`${slug} panel`, 2 * kilobyte) },
      {
        path: `${panel}/${folderWord(name)}.html`,
        data: `<!doctype html><title>${name}</title><ingame-ui id="${slug}"></ingame-ui>\n`,
      },
      { path: `${panel}/${folderWord(name)}.css`, data: `#${slug} { display: grid; }\n` },
      { path: `${panel}/images/atlas.dds`, data: noiseBytes(slug, size) },
      ...(active ? [reviewed.script(`${panel}/${folderWord(name)}.js`, name)] : []),
    ]
  },

  brief: ({ slug, size }) => [{ path: `texture/${slug}.dds`, data: noiseBytes(slug, size) }],
}

const contentTypes = { aircraft: 'AIRCRAFT', scenery: 'SCENERY', livery: 'LIVERY', utility: 'MISC' }

// A Windows FILETIME: tenths of microseconds since 1601.
const fileTime = (date) => (Date.parse(date) / 1000 + 11644473600) * 1e7

// One simulator package: its own files, then the manifest and the layout that the simulator reads.
export function simulatorPackage({ type, name, author, version, updatedAt, brief, ...more }) {
  const files = generators[brief ? 'brief' : type]({ name, author, ...more, size: more.size * kilobyte })
  const layout = files.map(({ path, data }) => ({ path, size: Buffer.byteLength(data), date: fileTime(updatedAt) }))
  const manifest = {
    dependencies: [],
    content_type: contentTypes[type],
    title: name,
    manufacturer: '',
    creator: author,
    package_version: version,
    minimum_game_version: '1.37.19',
    release_notes: { neutral: { LastUpdate: '', OlderHistory: '' } },
  }
  return [
    ...files,
    { path: 'manifest.json', data: JSON.stringify(manifest, null, 2) },
    { path: 'layout.json', data: JSON.stringify({ content: layout }, null, 2) },
  ]
}
