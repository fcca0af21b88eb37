import type { FlowNode, NodeSettings } from './flow'

/** A node as a walk has it, with people by their initials: one text for each list that decides by itself. */
export interface WalkNode extends Omit<NodeSettings, 'incond' | 'ifcond'> {
  id: string
  prop: FlowNode['meta']['prop']
  lists: string[]
  /** Whom it names instead while the record says "c". */
  others?: string[]
  /** What the record may say for the node to be entered, and for a branch to be taken; each letter is one content. */
  entry?: string
  branch?: string
  /** What an automatic node writes into the record. */
  writes?: string
}

export const peopleAt = ({ lists, others = lists }: WalkNode, says: string) => (says === 'c' ? others : lists)

interface Voice {
  person: string
  answer?: 'yes' | 'no'
  /** What the record said when they answered, and the number of the act. */
  about: string
  at: number
  /** An earlier agreement counted here, too. */
  isMerged?: boolean
  /** Whom the node has asked. */
  seat?: string
  /** The task came from somebody else. */
  isTaken?: boolean
}

/** People whose answers are counted together. */
interface Panel {
  voices: Voice[]
  /** How many must agree; 0: all. */
  need: number
  isInTurn: boolean
  isAdded: boolean
  /** They are asked because a return had left them without their say. */
  isLeft?: boolean
}

interface Step {
  node: WalkNode
  panels: Panel[]
  /** The last act that can't be undone by taking an earlier agreement back. */
  touched?: number
  /** How its vote ended. */
  vote?: 'won' | 'lost' | 'refused by all'
}

export type SignerPlace = 'pre' | 'cur' | 'next'
export type SignerRule = 'all' | 'one' | 'onebyone'

export const isVote = ({ checkjoin }: WalkNode) => checkjoin === '1'
const isOpen = ({ answer }: Voice) => !answer
const voicesOf = ({ panels }: Step) => panels.flatMap(({ voices }) => voices)
const ask = (person: string): Voice => ({ person, about: '', at: 0 })
const again = ({ person, seat, isTaken }: Voice): Voice => ({ ...ask(person), seat, isTaken })
const decides = ({ prop }: WalkNode) => prop !== 'cc' && prop !== 'auto'

/** Where a record must be after what people did. It knows nothing of tasks, and is told only of acts that worked. */
export class ExpectedWay {
  outcome: 'running' | 'passed' | 'rejected' | 'returned' = 'running'
  says = 'a'
  /** The automatic nodes that have run. */
  ran: string[] = []
  private acts = 0
  /** The steps that have ended since the last return, and those in front of where it went to. */
  private past: Step[] = []
  private upstream: Step[] = []
  private now: Step = { node: { id: '', prop: 'start', lists: [] }, panels: [] }
  /** Signers and further lists of the present node. */
  private ahead: Step[] = []

  /** Signers whom a return has left without their say. */
  private left: { node: WalkNode; panel: Panel }[] = []
  /** Who decides for whom, by node and person. */
  private holders = new Map<string, string[]>()

  constructor(private readonly nodes: readonly WalkNode[]) {
    this.follow(this.nodeAfter(-1))
  }

  get node(): WalkNode {
    return this.now.node
  }

  /** Who must be asked now. */
  get asked(): string[] {
    if (this.outcome !== 'running') return []
    return this.now.panels.flatMap(({ voices, isInTurn }) => {
      const open = voices.filter(isOpen).map(({ person }) => person)
      return isInTurn ? open.slice(0, 1) : open
    })
  }

  answer(person: string, answer: 'yes' | 'no'): void {
    this.acts++
    const panel = this.panelOf(person)
    const counts = isVote(this.now.node) && !panel.isAdded
    if (answer === 'no' && !counts) {
      this.outcome = 'rejected'
      return
    }
    this.say(panel, person, answer)
    this.settle()
  }

  mayRefuse = (person: string) => this.now.node.prop !== 'work' || this.panelOf(person).isAdded
  mayGiveBack = (person: string) => this.mayRefuse(person) && !isVote(this.now.node)

  /** Undefined where both can be right: a node with several lists may have been reached anew by one of them. */
  mayReturn(person: string, id: string): boolean | undefined {
    const isPassed = (step: Step) =>
      step.node.id === id &&
      step.panels.some(({ voices, isAdded }) => !isAdded && voices.some(({ answer }) => answer === 'yes'))
    if (!this.mayGiveBack(person)) return false
    return [...this.upstream, ...this.past].some(isPassed) || (this.now.node.id === id ? undefined : false)
  }

  returnTo(person: string, id: string): void {
    this.acts++
    this.leaveSigners(person)
    const way = [...this.upstream, ...this.past]
    const place = way.findIndex(({ node }) => node.id === id)
    const node = way[place]?.node ?? this.now.node
    this.upstream = way.slice(0, place)
    this.past = []
    this.reach(node)
  }

  private noteHolders({ node, panels }: Step): void {
    const voices = panels.filter(({ isAdded }) => !isAdded).flatMap((panel) => panel.voices)
    for (const { seat } of voices) {
      const people = voices.filter((voice) => voice.seat === seat).map(({ person }) => person)
      this.holders.set(`${node.id} ${seat}`, people)
    }
  }

  /** They are asked anyway. */
  private forget(people: readonly string[]): void {
    for (const { node, panel } of this.left)
      if (node === this.now.node) panel.voices = panel.voices.filter(({ person }) => !people.includes(person))
    this.left = this.left.filter(({ panel }) => panel.voices.length)
  }

  /** Whoever sends the record back is asked again, and so are signers who had no say yet. */
  private leaveSigners(sender: string): void {
    const { node } = this.now
    for (const panel of [this.now, ...this.ahead].flatMap(({ panels }) => panels)) {
      if (!panel.isAdded) continue
      const others = panel.voices.filter(({ person }) => person !== sender || !this.panelOf(sender).isAdded)
      if (others.length && !this.count({ ...panel, voices: others }).isDone)
        this.left.push({ node, panel: { ...panel, voices: others.filter(isOpen).map(again) } })
    }
    if (this.panelOf(sender).isAdded)
      this.left.push({ node, panel: { voices: [ask(sender)], need: 0, isInTurn: false, isAdded: true } })
  }

  /** Who of these people would come in new; nobody where one of them has already answered in this step. */
  newcomers(people: string, place?: SignerPlace): string[] {
    const voices = voicesOf(this.now)
    const isDone = (person: string) => voices.some((voice) => voice.person === person && !isOpen(voice))
    if (place !== 'next' && [...people].some(isDone)) return []
    const others = place === 'next' ? this.ahead.flatMap(voicesOf) : []
    const open = new Set([...voices, ...others].filter(isOpen).map(({ person }) => person))
    return [...people].filter((person) => !open.has(person))
  }

  handOver(person: string, people: string): void {
    this.acts++
    const panel = this.panelOf(person)
    const seat = panel.voices.find((voice) => voice.person === person)?.seat
    const chosen = this.newcomers(people).map((one) => ({ ...ask(one), seat, isTaken: true }))
    panel.voices = panel.voices.flatMap((voice) => (voice.person === person ? chosen : voice))
    if (panel.isAdded) this.forget(chosen.map((voice) => voice.person))
    else this.noteHolders(this.now)
    this.now.touched = this.acts
  }

  addSigners(people: string, place: SignerPlace, rule: SignerRule): void {
    this.acts++
    const panel: Panel = {
      voices: this.newcomers(people, place).map(ask),
      need: rule === 'one' ? 1 : 0,
      isInTurn: rule === 'onebyone',
      isAdded: true,
    }
    this.forget(panel.voices.map(({ person }) => person))
    const step = { node: this.now.node, panels: [panel] }
    this.now.touched = this.acts
    if (place === 'cur') this.now.panels.push(panel)
    if (place === 'next') this.ahead.unshift(step)
    if (place === 'pre') {
      this.ahead.unshift(this.now)
      this.now = step
    }
  }

  /** As long as no colleague has acted on it. Undefined where both can be right. */
  mayTakeBack(person: string, which: string): boolean | undefined {
    const found = this.agreementOf(person, which)
    if (!found) return false
    const { step, panel, voice } = found
    const way = [...this.past, this.now, ...this.ahead]
    const later = way.slice(way.indexOf(step) + 1)
    const voices = [
      ...(panel.isInTurn ? panel.voices.slice(panel.voices.indexOf(voice) + 1) : []),
      ...later.flatMap(voicesOf),
    ].filter(({ answer, isMerged }) => answer && !isMerged)
    const isLost = later.some(({ node, touched = 0 }) => node !== step.node && touched > voice.at)
    if (isLost || later.some(({ node }) => node.prop === 'auto')) return false
    if (voices.some(({ at }) => at > voice.at)) return false
    const isTouched = [...later, ...(panel.isInTurn ? [step] : [])].some(({ touched }) => touched)
    return voices.length || isTouched ? undefined : true
  }

  takeBack(person: string, which: string): void {
    this.acts++
    const found = this.agreementOf(person, which)
    if (!found) return
    const { step, panel, voice } = found
    panel.voices = panel.voices.map((other) => (other === voice ? again(other) : other))
    const way = [...this.past, this.now, ...this.ahead]
    const later = way.slice(way.indexOf(step) + 1)
    for (const each of later.flatMap(({ panels }) => panels)) {
      each.voices = each.voices.map((other) => (other.isMerged ? again(other) : other))
    }
    const place = this.past.indexOf(step)
    if (place < 0) return
    for (const { node, panels } of later.filter((other) => other.node !== step.node))
      for (const each of panels)
        if (each.isLeft) this.left.push({ node, panel: { ...each, voices: each.voices.map(again) } })
    // What was asked behind it at the same node comes again; the rest of the way is looked for anew.
    this.ahead = later.filter(({ node }) => node === step.node)
    this.past = this.past.slice(0, place)
    this.now = step
  }

  /** Their latest agreement, or the one "before". */
  private agreementOf(person: string, which: string) {
    const agreements = [...this.past, this.now, ...this.ahead].flatMap((step) =>
      step.panels.flatMap((panel) =>
        panel.voices
          .filter((voice) => voice.person === person && voice.answer === 'yes')
          .map((voice) => ({ step, panel, voice })),
      ),
    )
    return agreements.sort((one, other) => other.voice.at - one.voice.at)[which ? 1 : 0]
  }

  /** Where somebody is asked now. */
  private panelOf(person: string): Panel {
    const isAsked = (voice: Voice) => voice.person === person && isOpen(voice)
    const panel = this.now.panels.find(({ voices }) => voices.some(isAsked))
    if (!panel) throw new Error(`${person} is not asked`)
    return panel
  }

  private say(panel: Panel, person: string, answer: 'yes' | 'no', isMerged = false): void {
    panel.voices = panel.voices.map((voice) =>
      voice.person === person ? { ...voice, answer, about: this.says, at: this.acts, isMerged } : voice,
    )
  }

  /** Goes on if the step has ended. */
  private settle(): void {
    for (const panel of this.now.panels) this.askAgain(panel)
    const counts = this.now.panels.map((panel) => this.count(panel))
    if (counts.some(({ isDone }) => !isDone)) return
    this.now.vote = counts.find(({ vote }) => vote)?.vote
    this.past.push(this.now)
    this.goOn()
  }

  /** Whoever has answered about another content, unless people answer one after another. */
  private askAgain(panel: Panel): void {
    panel.voices = panel.voices.map((voice) => {
      if (panel.isInTurn || isOpen(voice) || voice.about === this.says) return voice
      if (!voice.isMerged) this.now.touched = this.acts
      return again(voice)
    })
  }

  private count({ voices, need, isAdded }: Panel): { isDone: boolean; vote?: Step['vote'] } {
    const agreed = voices.filter(({ answer }) => answer === 'yes').length
    const wanted = (isAdded ? need : votesNeeded(this.now.node, voices.length)) || voices.length
    const isWon = agreed >= Math.min(wanted, voices.length)
    if (isAdded || !isVote(this.now.node)) return { isDone: isWon }
    return { isDone: !voices.some(isOpen), vote: isWon ? 'won' : agreed ? 'lost' : 'refused by all' }
  }

  private goOn(): void {
    const { node } = this.now
    const votes = this.past.flatMap((step) => (step.node === node && step.vote) || [])
    const isLost = votes.some((vote) => vote !== 'won')
    const isRefused = votes.includes('refused by all') && node.allreject !== '0'
    if (isLost && (isRefused || node.notpassway !== 'next' || !this.hasMore(node))) {
      this.outcome = 'rejected'
      return
    }
    const next = this.ahead.shift() ?? this.stepOfLeft(node)
    if (next) this.enter(next)
    else if (votes.length && !isLost && node.passway === 'end') this.outcome = 'passed'
    else this.follow(this.nodeAfter(this.nodes.indexOf(node)))
  }

  /** Everybody once, whatever brought them in. */
  private stepOfLeft(node: WalkNode): Step | undefined {
    const asked = new Set<string>()
    const panels = this.left
      .filter((left) => left.node === node)
      .map(({ panel }) => {
        const voices = panel.voices.filter(({ person }) => !asked.has(person))
        for (const { person } of voices) asked.add(person)
        return { ...panel, voices, isLeft: true }
      })
      .filter(({ voices }) => voices.length)
    this.left = this.left.filter((left) => left.node !== node)
    return panels.length ? { node, panels } : undefined
  }

  private enter(step: Step): void {
    this.now = step
    this.noteHolders(step)
    this.merge()
    this.settle()
  }

  /** Nobody is asked again for what they agreed to since the last return, unless a node wants more or stands apart. */
  private merge(): void {
    const { node, panels } = this.now
    const wantsMore = isVote(node) || node.bsign || node.editinfo
    const own = panels.find(({ isAdded }) => !isAdded)
    if (!own || wantsMore || node.notcombine || node.prop === 'work') return
    const words = this.past.flatMap((step) =>
      step.panels.flatMap(({ voices, isAdded }) => voices.map((voice) => ({ ...voice, step, isAdded }))),
    )
    const hasAgreed = (who: string) => {
      const own = words.filter(({ person, answer }) => person === who && answer)
      const lastNo = own.map(({ answer }) => answer).lastIndexOf('no')
      return own.some(
        ({ step, isAdded, about }, place) =>
          place > lastNo &&
          about === this.says &&
          !step.node.notcombine &&
          (isAdded || step.node.prop !== 'work'),
      )
    }
    const merged = own.voices.filter((voice) => isOpen(voice) && !voice.isTaken && hasAgreed(voice.person))
    for (const { person } of merged) this.say(own, person, 'yes', true)
  }

  /** Goes on to the next people who decide. */
  private follow(first: WalkNode | undefined): void {
    for (let node = first; node; node = this.nodeAfter(this.nodes.indexOf(node))) {
      if (!this.meets(node.entry)) continue
      if (node.prop === 'auto') {
        this.ran.push(node.id)
        this.says = node.writes ?? this.says
        this.past.push({ node, panels: [] })
      }
      if (decides(node)) {
        this.reach(node)
        return
      }
    }
    this.outcome = 'passed'
  }

  private reach(node: WalkNode): void {
    const [first, ...rest] = peopleAt(node, this.says).map((named): Step => {
      const seats = new Map(
        [...named].flatMap((seat) =>
          (this.holders.get(`${node.id} ${seat}`) ?? [seat]).map((person) => [person, seat] as const),
        ),
      )
      const voices = Array.from(seats, ([person, seat]) => ({ ...ask(person), seat }))
      return { node, panels: [{ voices, need: 0, isInTurn: false, isAdded: false }] }
    })
    this.ahead = rest
    if (first) this.enter(first)
  }

  private hasMore(node: WalkNode): boolean {
    let next = this.nodeAfter(this.nodes.indexOf(node))
    while (next && !(decides(next) && this.meets(next.entry))) next = this.nodeAfter(this.nodes.indexOf(next))
    return next !== undefined
  }

  private meets = (contents = this.says) => contents.includes(this.says)

  /** Branches stand in a row, and all of them lead to the first node behind. */
  private nodeAfter(place: number): WalkNode | undefined {
    const behind = this.nodes.slice(place + 1)
    const end = behind.findIndex(({ prop }) => prop !== 'condition')
    const branches = this.nodes[place]?.prop === 'condition' ? [] : behind.slice(0, end < 0 ? undefined : end)
    return (
      branches.find(({ branch }) => this.meets(branch)) ?? behind.find(({ prop }) => prop !== 'condition')
    )
  }
}

function votesNeeded(node: WalkNode, people: number): number {
  if (isVote(node) && node.passtype === 'all') return 0
  if (isVote(node) && node.passtype === 'rate') return Math.ceil((people * Number(node.ipassrate)) / 100) || 1
  return Number(node.ipasscount ?? 1)
}
