/*
 * Builds the object that a map's scripts run as, and draws on it with whatever map kit it is
 * given. `createMap` makes it with drawing methods that do nothing, `addScripts` puts the design's
 * scripts on it, and `startMap` creates the service's map and swaps in the working methods. Rows
 * become marks in `shownMarks`, and `placeMarks` draws them as pointers or as labels. Both looks
 * share one joining line and end by running `aftermarker`. Marks placed before `startMap` has run
 * are not drawn.
 */
import { markRaw, toRaw } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { latest } from '@common/latest'
import { inPixels } from '@/kit/design-values'
import { boxedMarkup } from '@/kit/markup'
import { uuid } from '@/lib/format/keys'
import type { LineOptions, MapKit, ServiceMap } from '@/lib/places'
import { pictureAddress } from '@/lib/files/picture-address'
import { scriptScope } from '@/lib/scripts/library'
import type { Host } from '@/components/host'
import { dataSetOn, rowsIn } from '@/components/host/data-set-at'
import { rowWords } from '@/components/host/row-words'
import { scriptsOn } from '@/components/host/scripts'
import { mapEvents } from './events'
import { marksOf, nearMarks, pairOf, pointOf, type Mark } from './marks'

type Place = [lng: number | string, lat: number | string]

/** A map as its scripts know it: what they run as, and what they find by the map's name. */
export interface MapControl extends MapScripts {
  readonly form: Host | null
  readonly config: ControlDescriptor
  readonly divkey: string
  readonly divpanel: string
  /** The map service's own object, for whatever is not offered here. */
  myMap?: ServiceMap
  /** Where the user clicked last. */
  pos: string
  /**
   * The marker of the last picked place. There is one at a time, and it is apart from `markers`.
   */
  clickMarker?: object
  /**
   * The pointers that `setMarker` drew. Labels are not listed here, as they live in a layer of
   * their own.
   */
  markers: object[]
  /** The place whose address was found last. */
  lnglat: string
  addr: string
  bload: boolean

  setCenter(lng: number | string, lat: number | string): void
  /** Shows all marks at once, unless the map is to stay where it is. */
  setMarker(marks: Mark[], draggable?: boolean, stays?: boolean): void
  setLabelMarker(marks: Mark[], stays?: boolean): void
  /**
   * Asks for the address of a place. `lnglat` and `addr` change, and `posevent` runs, when the
   * answer comes; without an address all stays as it was.
   */
  regeoCode(point: Place): void
}

/**
 * The methods that come from the design. Each may be missing, so callers use `?.`.
 */
interface MapScripts {
  clickevent?(data: Mark | undefined): unknown
  posevent?(data: { lnglat: Place; addr: string }): unknown
  loadevent?(map: ServiceMap): unknown
  aftermarker?(map: ServiceMap): unknown
}

interface MapSource {
  form: Host | null
  config: () => ControlDescriptor
}

export function createMap({ form, config }: MapSource): MapControl {
  const members: MapControl = {
    form,
    // A getter, so that each reading asks `config()` again and later changes of the design are
    // seen.
    get config() {
      return config()
    },
    divkey: `map_${uuid()}`,
    divpanel: `panel_${uuid()}`,
    pos: '',
    markers: [],
    lnglat: '',
    addr: '',
    bload: false,
    // Works on `map`, what `scriptScope` returned, and not on `members`. The name is declared
    // further down, which is fine because this runs no sooner than someone calls it. Before the
    // map has started it does nothing.
    setCenter: (lng, lat) => map.myMap?.setCenter([lng, lat]),
    // What follows needs the map service.
    setMarker: () => undefined,
    setLabelMarker: () => undefined,
    regeoCode: () => undefined,
  }
  const map = scriptScope(members) as MapControl
  return map
}

/**
 * Puts the scripts on the map as its methods. They are made from the design as it is at this
 * moment.
 */
export function addScripts(map: MapControl): void {
  const { form, config } = map
  const owner = config.name ?? 'map'
  Object.assign(map, scriptsOn(form, mapEvents, config, { owner, host: map }))
}

/** The rows that the map shows: those of a body of the record, or of a data set. */
export function shownMarks({ form, config }: MapControl): Mark[] {
  const { showmarker, datasource } = config
  const rows = form && dataSetOn(form, datasource)
  return isOn(showmarker) ? marksOf(rowsIn(rows), config, rowWords([form], datasource)) : []
}

/** Draws the map into its area. */
export function startMap(map: MapControl, kit: MapKit, area: HTMLElement, design: boolean): void {
  const { config } = map
  // `markRaw` keeps Vue from wrapping the service's object in a proxy when it is read from
  // reactive state.
  const inner = markRaw(new kit.Map(area, { viewMode: '2D', zoom: 14 }))
  map.myMap = inner
  addDrawing(map, kit, inner)
  addGeocoder(map, kit)

  inner.on('click', ({ lnglat: { lng, lat } }) => {
    map.pos = `${lng},${lat}`
    // `pos` is told for every click. Marking the place and asking for its address happen where the
    // design turns picking on, or while designing.
    if (!isOn(map.config.gbetpos) && !design) return
    // Overlays are removed by identity, and a reactive proxy would be a different object from the
    // one added.
    if (map.clickMarker) inner.remove(toRaw(map.clickMarker))
    map.clickMarker = markRaw(new kit.Marker({ position: [lng, lat] }))
    inner.add(map.clickMarker)
    map.regeoCode([lng, lat])
  })
  // A text that is not two numbers, such as `116.46`, leaves the centre where the service put it.
  const centre = pointOf(config.centerpos)
  if (centre) inner.setCenter(centre)
  // Set before `loadevent`, so that the script already finds the map loaded. In the designer the
  // script does not run.
  map.bload = true
  if (!design) map.loadevent?.(inner)
}

/** Places the marks in the look of the design. */
export function placeMarks(map: MapControl, marks: Mark[], stays: boolean): void {
  if (map.config.markertype === 'pointer') map.setMarker(marks, false, stays)
  else map.setLabelMarker(marks, stays)
}

/** Offers places to who types into the input, and shows the one that was chosen. */
export function addSearch(map: ServiceMap, kit: MapKit, input: string): void {
  kit.plugin(['AMap.PlaceSearch', 'AMap.AutoComplete'], () => {
    const search = new kit.PlaceSearch({ map })
    new kit.AutoComplete({ input }).on('select', ({ poi }) => {
      search.setCity(poi.adcode)
      search.search(poi.name)
    })
  })
}

function addGeocoder(map: MapControl, kit: MapKit): void {
  const geocoder = new kit.Geocoder({ radius: 1000 })
  // Answers may arrive in another order than the questions. Each new question makes the earlier
  // ones stale, so a late answer cannot overwrite the address of a newer place.
  const questions = latest()
  map.regeoCode = (point) => {
    const run = questions.start()
    geocoder.getAddress(point, (status, result) => {
      // Another place was picked meanwhile.
      if (run.isStale()) return
      const addr = result?.regeocode?.formattedAddress
      // `lnglat` and `addr` keep the last place that was found, so the two still belong together.
      if (status !== 'complete' || addr === undefined) return console.warn('regeoCode', status, result)
      map.lnglat = point.join(',')
      map.addr = addr
      map.posevent?.({ lnglat: point, addr })
    })
  }
}

const builtInIcons = { pointer: 'zolva/img/marker-blue.png', label: 'zolva/img/express2.png' }

/**
 * Gives the map its working `setMarker` and `setLabelMarker`. The line and the label layer are
 * kept here between calls, because each drawing has to remove what the one before it added.
 */
function addDrawing(map: MapControl, kit: MapKit, inner: ServiceMap): void {
  let line: object | undefined
  let layer: object | undefined
  const iconOf = (kind: keyof typeof builtInIcons) =>
    pictureAddress(map.config.markericon || builtInIcons[kind])

  function join(marks: Mark[], look: Pick<LineOptions, 'strokeStyle' | 'strokeDasharray' | 'lineCap'>): void {
    const { blink, linecolor, lineweight } = map.config
    // The old line goes before anything is decided, so that turning `blink` off or running out of
    // marks leaves none behind.
    if (line) inner.remove(line)
    line = undefined
    if (!isOn(blink) || !marks.length) return
    line = new kit.Polyline({
      path: marks.map(({ lng, lat }) => [Number(lng), Number(lat)]),
      strokeColor: String(linecolor || '#3366FF'),
      strokeWeight: inPixels(lineweight) || 2,
      strokeOpacity: 1,
      lineJoin: 'round',
      ...look,
    })
    inner.add(line)
  }

  // Old pointers are removed first, then the marks near enough are drawn, brought into view and
  // joined. `aftermarker` comes last and so finds the whole drawing.
  map.setMarker = (marks, draggable = false, stays = false) => {
    for (const marker of map.markers) inner.remove(toRaw(marker))
    const shown = nearMarks(marks, map.config)
    // `5,-10` moves the icon by 5 and -10; a text that is not a pair gives -13 and -30.
    const [x, y] = pairOf(map.config.iconoffset) ?? [-13, -30]
    map.markers = shown.map((mark) => {
      const marker = new kit.Marker({
        position: [Number(mark.lng), Number(mark.lat)],
        name: mark.key,
        icon: iconOf('pointer'),
        offset: [Number(x), Number(y)],
        draggable,
        label: { content: boxedMarkup(mark.label), direction: 'right', offset: [0, -10] },
      })
      marker.on('click', () => map.clickevent?.(mark))
      // A dragged pointer gets its new address looked up, but its mark keeps the place of the row.
      marker.on('dragend', ({ lnglat: { lng, lat } }) => map.regeoCode([lng, lat]))
      inner.add(marker)
      return markRaw(marker)
    })
    if (!stays) inner.setFitView()
    join(shown, { strokeStyle: 'dashed', strokeDasharray: [10, 5], lineCap: 'round' })
    map.aftermarker?.(inner)
  }

  // All labels sit in one layer, so removing that layer clears the former drawing at once.
  // `markers` is left alone.
  map.setLabelMarker = (marks, stays = false) => {
    if (layer) inner.remove(layer)
    const texts = new kit.LabelsLayer({
      zooms: [3, 20],
      zIndex: 1000,
      collision: false,
      allowCollision: true,
    })
    layer = texts
    inner.add(texts)
    const { iconwidth, iconheight, labelffset, textcolor, textfontsize } = map.config
    const [x, y] = pairOf(labelffset) ?? [-27, -5]
    const shown = nearMarks(marks, map.config)
    // `place` becomes the `zIndex`, so later rows lie above earlier ones.
    const markers = shown.map((mark, place) => {
      const marker = new kit.LabelMarker({
        name: mark.key,
        position: [Number(mark.lng), Number(mark.lat)],
        opacity: 1,
        zIndex: place,
        icon: {
          type: 'image',
          image: iconOf('label'),
          size: [inPixels(iconwidth) || 50, inPixels(iconheight) || 50],
          anchor: 'center',
        },
        text: {
          content: mark.label,
          direction: 'right',
          offset: [Number(x), Number(y)],
          style: {
            fontSize: inPixels(textfontsize) || 12,
            fontWeight: 'normal',
            fillColor: String(textcolor || '#22886f'),
            strokeColor: '#fff',
            strokeWidth: 2,
            fold: true,
            padding: '2, 5',
          },
        },
      })
      marker.on('click', () => map.clickevent?.(mark))
      return marker
    })
    texts.add(markers)
    join(shown, { strokeStyle: 'solid' })
    // More room is kept above and below than at the sides: 100, 150, 10 and 10 pixels.
    if (!stays) inner.setFitView(null, false, [100, 150, 10, 10])
    map.aftermarker?.(inner)
  }
}
