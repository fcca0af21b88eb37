/*
 * Finds the values that each expression of a script may come to, by reading its syntax tree again
 * and again until a round adds nothing. In a round `valueOf` picks a reader by the kind of node,
 * `bind` adds values to the cells of names, and writes, calls and questions about the changed
 * field go to the shared `World`. Scopes and made things are kept by node from round to round, so
 * knowledge gathers and the order in which the script's parts would run does not matter. Limits on
 * rounds and effort end what does not settle, and the answer is then false.
 */
import type { AnyNode, Program } from 'acorn'
import { callMethod } from './methods'
import { blockNames, functionNames, namesIn, partsOf, Scope } from './scopes'
import {
  anyOf,
  anything,
  isOutside,
  isThing,
  joined,
  memberOf,
  nothing,
  row,
  someNumber,
  someText,
  textsIn,
  Thing,
  unknown,
  type Value,
} from './values'
import type { World } from './world'

/** Texts that still grow by then may be any. */
const growingRounds = 10
/**
 * A script that still grows after the last round gets false, upon which `readScript` records a
 * write to any name of something unknown.
 */
const mostRounds = 50
/** Scripts with 1000 lines need a third. Libraries that somebody has pasted in would keep the server for long. */
const mostEffort = 200_000

/**
 * Goes through a script, and through those functions of others that it calls, until nothing new is found. Says whether it
 * came to that.
 */
export function readParts(program: Program, others: readonly Program[], world: World): boolean {
  // One reader serves all rounds, because it keeps the scopes and things that they build on. Its
  // effort therefore also adds up over all of them.
  const reader = new Reader(world)
  try {
    for (let round = 1; round <= mostRounds; round += 1) {
      // Has to be cleared before anything is read, since growth in any of the programs calls for
      // another round.
      world.hasGrown = false
      reader.mayGrow = round <= growingRounds
      for (const other of others) reader.read(other, true)
      reader.read(program)
      if (!world.hasGrown) return true
    }
  } catch (error) {
    // Also thousands of brackets in each other.
    if (!(error instanceof RangeError)) throw error
  }
  // Reached after the last round or a RangeError, which comes from the limit in `valueOf` or from
  // recursion that is too deep. What the world holds by then may be incomplete.
  return false
}

type NodeOf<Type> = Extract<AnyNode, { type: Type }>
type FunctionNode = NodeOf<'FunctionDeclaration' | 'FunctionExpression' | 'ArrowFunctionExpression'>
/**
 * Kinds may be left out: `valueOf` then reads all their parts and takes the result as unknown.
 */
type Readers = { [Type in AnyNode['type']]?: (node: NodeOf<Type>, scope: Scope) => Value }

/** Tells what each part of a script may come to; `readers` has the parts by their kinds. */
class Reader {
  mayGrow = true
  /** Only functions that something calls are looked into. */
  private readsCalled = false
  /**
   * Functions stay in here for good once something has called them, so their bodies are read in
   * all later rounds.
   */
  private readonly called = new Set<Thing>()
  private effort = 0
  private readonly scopes = new Map<AnyNode, Scope>()
  /**
   * One node can make several things, such as the arguments of a call and its result, hence the
   * second key.
   */
  private readonly things = new Map<AnyNode, Map<string, Thing>>()

  constructor(private readonly world: World) {}

  read(program: Program, isCalled = false): void {
    this.readsCalled = isCalled
    const scope = this.scopeOf(program, () => new Scope([...functionNames(program), ...blockNames(program)]))
    this.readAll(program, scope)
    // Comes after the reading, when the names have their functions. Just declarations at the top
    // level are given to others, not functions inside blocks or in variables.
    for (const part of program.body) {
      if (part.type === 'FunctionDeclaration')
        this.world.giveOwn(part.id.name, scope.find(part.id.name) ?? nothing)
    }
  }

  private readAll(node: AnyNode, scope: Scope): Value {
    for (const part of partsOf(node)) this.valueOf(part, scope)
    return unknown
  }

  private valueOf(node: AnyNode, scope: Scope): Value {
    const read = this.readers[node.type] as ((node: AnyNode, scope: Scope) => Value) | undefined
    const value = read ? read(node, scope) : this.readAll(node, scope)
    this.effort += value.size
    // Has to be a RangeError, as `readParts` catches no other kind.
    if (this.effort > mostEffort) throw new RangeError('Too much depends on everything else')
    return value
  }

  private scopeOf(node: AnyNode, make: () => Scope): Scope {
    // `make` runs the first time alone. A new scope in each round would forget what its names have
    // been given.
    const scope = this.scopes.get(node) ?? make()
    this.scopes.set(node, scope)
    return scope
  }

  private readonly blockScope = (node: AnyNode, outer: Scope): Scope =>
    this.scopeOf(node, () => {
      // A block that declares nothing shares the outer scope, as looking up a name there comes to
      // the same.
      const names = blockNames(node)
      return names.length ? new Scope(names, outer) : outer
    })

  /** What a part of a script makes is the same thing in each round. */
  private thingOf(node: AnyNode, which = ''): Thing {
    // A new thing in each round would count as something new, and a script with a mere `[]` might
    // never settle.
    const things = this.things.get(node) ?? new Map<string, Thing>()
    this.things.set(node, things)
    const thing = things.get(which) ?? new Thing()
    things.set(which, thing)
    return thing
  }

  private namesOf({ computed }: { computed: boolean }, name: AnyNode, scope: Scope): string[] {
    // A computed name may be several: with `key` being 'a' or 'b', `row[key]` gives both, while
    // `row.a` gives just 'a'.
    if (computed) return textsIn(this.valueOf(name, scope))
    if (name.type === 'Literal') return [String(name.value)]
    return 'name' in name ? [String(name.name)] : ['*']
  }

  private listOf(node: AnyNode, elements: readonly (AnyNode | null)[], scope: Scope): Thing {
    // Indexes hold up to the first spread: `[a, ...b, c]` puts a at '0', but the elements of b,
    // and c, at '#', as the length of b is open. Holes are skipped and still count for the index.
    const list = this.thingOf(node, 'list')
    let isMoved = false
    for (const [index, element] of elements.entries()) {
      if (!element) continue
      if (element.type === 'SpreadElement') {
        isMoved = true
        this.world.put(list, '#', this.world.elementsOf(this.valueOf(element.argument, scope)))
      } else this.world.put(list, isMoved ? '#' : String(index), this.valueOf(element, scope))
    }
    return list
  }

  private joined(one: Value, other: Value): Value {
    // `text += 'a'` can give a longer text in each round: 'a', then 'aa', then 'aaa'. After the
    // growing rounds any joined text becomes `someText`, so that such a script can settle.
    return this.mayGrow ? joined(one, other) : someText
  }

  /** Gives a value to all that a pattern names. */
  private bind(pattern: AnyNode, value: Value, scope: Scope): void {
    const { world } = this
    switch (pattern.type) {
      case 'Identifier': {
        // Values are added to what the name had before, never put in its place, because the parts
        // may run in any order. A name that no scope has lies outside the script, so its value is
        // handed out.
        const cell = scope.find(pattern.name)
        if (cell) world.add(cell, value)
        else world.handOut(value)
        break
      }
      case 'MemberExpression':
        world.write(
          this.valueOf(pattern.object, scope),
          this.namesOf(pattern, pattern.property, scope),
          value,
        )
        break
      case 'AssignmentPattern':
        // The default is added to the value, not chosen instead of it, as the value may be missing
        // in one run and there in another.
        this.bind(pattern.left, anyOf(value, this.valueOf(pattern.right, scope)), scope)
        break
      case 'ObjectPattern':
        // In `{ a, ...others }` the rest is bound to the whole value, a included.
        for (const property of pattern.properties) {
          if (property.type === 'RestElement') this.bind(property.argument, value, scope)
          else
            this.bind(property.value, world.read(value, this.namesOf(property, property.key, scope)), scope)
        }
        break
      case 'ArrayPattern':
        this.bindList(pattern, pattern.elements, (index) => world.read(value, [index]), scope)
    }
  }

  private bindList(
    node: AnyNode,
    patterns: readonly (AnyNode | null)[],
    elementAt: (index: string) => Value,
    scope: Scope,
  ): void {
    for (const [index, pattern] of patterns.entries()) {
      if (pattern?.type === 'RestElement') {
        // A rest counts from its own start: in `(a, ...b)`, b[0] is the second argument. Its
        // elements therefore go to '#' and not to an index.
        const rest = this.thingOf(node, 'rest')
        this.world.put(rest, '#', elementAt('#'))
        this.bind(pattern.argument, new Set([rest]), scope)
      } else if (pattern) this.bind(pattern, elementAt(String(index)), scope)
    }
  }

  private readonly functionOf = (node: FunctionNode, outer: Scope): Value => {
    const { world } = this
    const { params, body } = node
    const made = this.thingOf(node)
    // The name of a function expression is known inside it alone, so it belongs to this scope; a
    // declaration's name is found in the outer one. The last argument is the cell that gathers
    // what the function returns.
    const scope = this.scopeOf(node, () => {
      const own = node.type === 'FunctionExpression' && node.id ? [node.id.name] : []
      return new Scope([...own, ...params.flatMap(namesIn), ...functionNames(body)], outer, new Set())
    })
    // Set once and good for all rounds, since the scope that it fills stays the same. Arguments of
    // all calls gather in the same parameters.
    made.run ??= (given) => {
      // The body may have been skipped until now. Without another round it might never be read
      // with these arguments.
      if (!this.called.has(made)) world.hasGrown = true
      this.called.add(made)
      this.bindList(node, params, (index) => memberOf(given, index), scope)
      return scope.result ?? nothing
    }
    const value = new Set([made])
    if (node.id)
      world.add((node.type === 'FunctionExpression' ? scope : outer).find(node.id.name) ?? new Set(), value)
    // The function is still returned and can be called; a later round then reads its body.
    if (this.readsCalled && !this.called.has(made)) return value
    const answer = this.valueOf(body, scope)
    // An arrow function such as `x => x.a` has no return statement, so its body is the result.
    if (node.expression) world.add(scope.result ?? new Set(), answer)
    // Who calls a generator gets an iterator and not the returned value.
    if (node.generator) world.add(scope.result ?? new Set(), unknown)
    return value
  }

  /** Whether this is the name of the field that has changed. */
  private isField(node: AnyNode, scope: Scope): boolean {
    // `event.field` counts as well. The property is looked up in an empty scope, because a
    // variable named `field` has no bearing on a member.
    if (node.type === 'MemberExpression') return !node.computed && this.isField(node.property, new Scope([]))
    return node.type === 'Identifier' && /^(field|colname)$/.test(node.name) && !scope.find(node.name)
  }

  private ask(names: Value): Value {
    for (const name of textsIn(names)) this.world.asked.add(name)
    return someNumber
  }

  private readonly loop = (node: NodeOf<'ForOfStatement' | 'ForInStatement'>, outer: Scope): Value => {
    const scope = this.blockScope(node, outer)
    const { left, right, body } = node
    const over = this.valueOf(right, scope)
    const value = node.type === 'ForInStatement' ? this.world.keysOf(over) : this.world.elementsOf(over)
    // `for (const x of list)` binds the declared x, `for (x of list)` binds `left` itself. Either
    // gets all keys or elements at once, so one reading of the body stands for all turns.
    const [declarator] = left.type === 'VariableDeclaration' ? left.declarations : []
    this.bind(declarator?.id ?? left, value, scope)
    return this.valueOf(body, scope)
  }

  private readonly block = (node: AnyNode, scope: Scope): Value =>
    this.readAll(node, this.blockScope(node, scope))

  private readonly inner = ({ expression }: { expression: AnyNode }, scope: Scope): Value =>
    this.valueOf(expression, scope)

  /**
   * Has to stay below the fields that it refers to: class fields are set in order, and
   * `this.block` would still be undefined further up.
   */
  private readonly readers: Readers = {
    BlockStatement: this.block,
    ForStatement: this.block,
    SwitchCase: this.block,
    StaticBlock: this.block,
    ForOfStatement: this.loop,
    ForInStatement: this.loop,
    ChainExpression: this.inner,
    ParenthesizedExpression: this.inner,
    FunctionDeclaration: this.functionOf as never,
    FunctionExpression: this.functionOf,
    ArrowFunctionExpression: this.functionOf,

    VariableDeclaration: ({ declarations }, scope) => {
      for (const { id, init } of declarations) if (init) this.bind(id, this.valueOf(init, scope), scope)
      return nothing
    },
    ReturnStatement: ({ argument }, scope) => {
      const value = argument ? this.valueOf(argument, scope) : nothing
      // `parseScript` allows a return outside functions. Such a value goes to whoever runs the
      // script, so it is handed out.
      if (scope.result) this.world.add(scope.result, value)
      else this.world.handOut(value)
      return nothing
    },
    CatchClause: ({ param, body }, outer) => {
      // Kept by the body, whose parts are read directly, so that the parameter and the names of
      // the block share one scope.
      const scope = this.scopeOf(
        body,
        () => new Scope([...(param ? namesIn(param) : []), ...blockNames(body)], outer),
      )
      if (param) this.bind(param, unknown, scope)
      return this.readAll(body, scope)
    },
    SwitchStatement: ({ discriminant, cases }, scope) => {
      const isField = this.isField(discriminant, scope)
      // Reading `field` here would set `isFieldUsed`, and the script would no longer count as one
      // that just asks. Instead the tests are asked for: `case 'a':` adds 'a'.
      if (!isField) this.valueOf(discriminant, scope)
      for (const { test } of isField ? cases : []) if (test) this.ask(this.valueOf(test, scope))
      for (const each of cases) this.valueOf(each, scope)
      return nothing
    },
    WithStatement: ({ object, body }, scope) => {
      // Plain names in the body may mean members of the object, so it counts as written to under
      // any name.
      this.world.write(this.valueOf(object, scope), ['*'], nothing)
      return this.valueOf(body, scope)
    },
    ClassDeclaration: (node, scope) => {
      if (node.id) this.bind(node.id, unknown, scope)
      return this.readAll(node, scope)
    },
    MethodDefinition: ({ value }, scope) => {
      // Instances of classes are not followed, so their methods are handed out as functions that
      // others may call.
      this.world.handOut(this.valueOf(value, scope))
      return nothing
    },
    PropertyDefinition: ({ value }, scope) => {
      if (value) this.world.handOut(this.valueOf(value, scope))
      return nothing
    },

    Literal: ({ value }) => {
      if (typeof value === 'string') return new Set([value])
      // Whole numbers become texts because they may be places: `list[0]` reads '0'.
      if (typeof value === 'number') return Number.isInteger(value) ? new Set([String(value)]) : someNumber
      return value === null || typeof value === 'boolean' ? nothing : someText
    },
    TemplateLiteral: ({ quasis, expressions }, scope) =>
      quasis.reduce<Value>(
        (begun, { value }, index) => {
          // There is one more piece of text than expressions: `a${x}b` joins '' with 'a', then x,
          // then 'b', after which no expression is left.
          const expression = expressions[index]
          const text = this.joined(begun, new Set([value.cooked ?? '*']))
          return expression ? this.joined(text, this.valueOf(expression, scope)) : text
        },
        new Set(['']),
      ),
    TaggedTemplateExpression: ({ tag, quasi }, scope) => {
      this.world.handOut(this.valueOf(tag, scope))
      this.world.handOut(new Set([this.listOf(quasi, quasi.expressions, scope)]))
      return unknown
    },
    Identifier: ({ name }, scope) => {
      const cell = scope.find(name)
      if (cell) {
        // Its name says enough of what a loop or a function is given.
        return name === 'row' && cell.has(anything)
          ? new Set([...cell].map((part) => (part === anything ? row : part)))
          : cell
      }
      // Comparisons with the field are handled before they get here, so this marks other uses of
      // it.
      if (/^(field|colname)$/.test(name)) this.world.isFieldUsed = true
      // A name that is declared nowhere is a member of the same outside as `this`, so `x` and
      // `this.x` read alike.
      return name === 'undefined' ? nothing : this.world.read(new Set([anything]), [name])
    },
    ThisExpression: () => new Set([anything]),
    ArrayExpression: (node, scope) => new Set([this.listOf(node, node.elements, scope)]),
    ObjectExpression: (node, scope) => this.objectOf(node, scope),
    MemberExpression: (node, scope) =>
      this.world.read(this.valueOf(node.object, scope), this.namesOf(node, node.property, scope)),

    UnaryExpression: ({ operator, argument }, scope) => {
      // Deleting is a change too, so it is bound like an assignment that brings no value.
      if (operator === 'delete') this.bind(argument, nothing, scope)
      else this.valueOf(argument, scope)
      return operator === 'typeof' ? someText : someNumber
    },
    UpdateExpression: ({ argument }, scope) => {
      this.bind(argument, someNumber, scope)
      return someNumber
    },
    BinaryExpression: ({ operator, left, right }, scope) => {
      if (/^[!=]==?$/.test(operator)) {
        if (this.isField(left, scope)) return this.ask(this.valueOf(right, scope))
        if (this.isField(right, scope)) return this.ask(this.valueOf(left, scope))
      }
      // Both sides are read for any operator, since they may contain calls or assignments.
      const values = [this.valueOf(left, scope), this.valueOf(right, scope)] as const
      return operator === '+' ? this.joined(...values) : someNumber
    },
    LogicalExpression: ({ operator, left, right }, scope) => {
      // `field && field === …` asks no more than the comparison.
      const isAsked = operator === '&&' && this.isField(left, scope)
      return anyOf(isAsked ? nothing : this.valueOf(left, scope), this.valueOf(right, scope))
    },
    ConditionalExpression: ({ test, consequent, alternate }, scope) => {
      this.valueOf(test, scope)
      return anyOf(this.valueOf(consequent, scope), this.valueOf(alternate, scope))
    },
    SequenceExpression: ({ expressions }, scope) =>
      expressions.reduce<Value>((_, expression) => this.valueOf(expression, scope), nothing),
    AwaitExpression: ({ argument }, scope) => this.valueOf(argument, scope),
    YieldExpression: ({ argument }, scope) => {
      if (argument) this.world.handOut(this.valueOf(argument, scope))
      return unknown
    },
    AssignmentExpression: ({ operator, left, right }, scope) => {
      const given = this.valueOf(right, scope)
      const value = operator === '+=' ? this.joined(this.valueOf(left, scope), given) : given
      this.bind(left, value, scope)
      return value
    },

    NewExpression: (node, scope) => {
      const { callee } = node
      const given = this.listOf(node, node.arguments, scope)
      // The elements are kept so that questions can be traced: `new Set(['a', 'b']).has(field)`
      // puts 'a' and 'b' at '#', and `callMethod` then asks for both.
      if (callee.type === 'Identifier' && callee.name === 'Set') {
        const made = this.thingOf(node)
        this.world.put(made, '#', this.world.elementsOf(memberOf(given, '0')))
        return new Set([made])
      }
      this.world.call(this.valueOf(callee, scope), given)
      return unknown
    },
    CallExpression: (node, scope) => {
      const { callee } = node
      // `show(x)` without a declared `show` is taken as a method of the outside, so known method
      // names and library functions are found the same way.
      if (callee.type === 'Identifier' && !scope.find(callee.name))
        return this.callMethod(node, new Set([anything]), [callee.name], scope)
      if (callee.type === 'MemberExpression')
        return this.callMethod(
          node,
          this.valueOf(callee.object, scope),
          this.namesOf(callee, callee.property, scope),
          scope,
        )
      return this.world.call(this.valueOf(callee, scope), this.listOf(node, node.arguments, scope))
    },
  }

  private callMethod(node: NodeOf<'CallExpression'>, self: Value, names: string[], scope: Scope): Value {
    const { world } = this
    const { callee } = node
    const [first] = node.arguments
    // `['a', 'b'].includes(field)` asks for 'a' and 'b'. It returns before the arguments are read,
    // as that would count as another use of the field.
    if (first && this.isField(first, scope) && names.every((name) => /^(includes|indexOf|has)$/.test(name)))
      return this.ask(world.elementsOf(self))
    const owner = callee.type === 'MemberExpression' ? callee.object : undefined
    // Stays empty if the script has a variable of that name, so that its own `Math` is not
    // mistaken for the built-in one.
    const selfName = owner?.type === 'Identifier' && !scope.find(owner.name) ? owner.name : ''
    const given = this.listOf(node, node.arguments, scope)
    const made = (members: Readonly<Record<string, Value>>, which = 'made') => {
      const list = this.thingOf(node, which)
      for (const [place, value] of Object.entries(members)) world.put(list, place, value)
      return new Set([list])
    }
    // A computed name may stand for several methods; each is tried, and all of them share the
    // arguments and the made things of this node.
    return anyOf(...names.map((name) => callMethod({ world, name, self, selfName, given, made })))
  }

  private objectOf(node: NodeOf<'ObjectExpression'>, scope: Scope): Value {
    const { world } = this
    const made = this.thingOf(node)
    const copied = new Set<Value extends ReadonlySet<infer Part> ? Part : never>()
    const names: string[] = []
    for (const property of node.properties) {
      if (property.type === 'SpreadElement') {
        const source = this.valueOf(property.argument, scope)
        for (const part of source) {
          // Copies the members known so far; those that the source gains later follow in the next
          // round.
          if (isThing(part)) for (const [name, value] of part.members) world.put(made, name, value)
          else {
            world.put(made, '*', unknown)
            // Remembered for the write after the loop: in `{ ...row, iamount: 1 }` the names are
            // ['iamount'], so iamount counts as written on the row.
            if (isOutside(part)) copied.add(part)
          }
        }
        continue
      }
      const own = this.namesOf(property, property.key, scope)
      names.push(...own)
      const value = this.valueOf(property.value, scope)
      for (const name of own) world.put(made, name, value)
      // It may look at `this`.
      if (property.value.type === 'FunctionExpression') world.put(made, '*', unknown)
    }
    // { ...row, iamount: … } takes the place of the row.
    world.write(copied, names, nothing)
    return new Set([made])
  }
}
