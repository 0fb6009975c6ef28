/*
 * Resolves a procedure's name and the names of the given arguments to one overload, or throws a
 * refusal. Matching by name goes first: one fit is returned, several end in a 300 that lists their
 * signatures. When none fits, an overload that takes the whole body as one unnamed argument gets
 * its turn, and after that comes a 404 with the closest known name as its hint.
 */
import { closest, refuse, UnknownName } from '../errors'
import type { Catalogue, Procedure } from './catalogue'

/** The procedure that takes exactly the named arguments; those with defaults may be missing. */
export function chooseProcedure(catalogue: Catalogue, name: string, given: string[]): Procedure {
  const overloads = catalogue.procedures.get(name) ?? []
  // Suppose `a` is required and `b` has a default: `['a']` fits, `['b']` lacks `a`, and `['a',
  // 'c']` fails on `c`. An unnamed argument rules an overload out here, even if nothing is given.
  const fitting = overloads.filter(
    ({ args }) =>
      args.every((arg) => arg.name !== '' && (!arg.required || given.includes(arg.name))) &&
      given.every((name) => args.some((arg) => arg.name === name)),
  )
  if (fitting.length === 1) return fitting[0]!
  if (fitting.length > 1) throw severalFit(name, fitting)
  const takesBody = overloads.find(
    ({ args }) => args.length === 1 && args[0]!.name === '' && /^jsonb?$/.test(args[0]!.type),
  )
  if (takesBody) return takesBody
  throw noneFits(catalogue, name, given)
}

function severalFit(name: string, procedures: Procedure[]) {
  const signatures = procedures.map(
    ({ args }) => `public.${name}(${args.map((arg) => `${arg.name} => ${arg.type}`).join(', ')})`,
  )
  return refuse(300, {
    code: 'PGRST203',
    message: `Could not choose the best candidate function between: ${signatures.join(', ')}`,
    hint: 'Try renaming the parameters or the function itself in the database so function overloading can be resolved',
  })
}

function noneFits(catalogue: Catalogue, name: string, given: string[]): UnknownName {
  const list = given.join(', ')
  const near = closest(name, catalogue.procedures.keys())
  return new UnknownName(404, {
    code: 'PGRST202',
    message: `Could not find the function public.${name}${list ? `(${list})` : ' without parameters'} in the schema cache`,
    details: `Searched for the function public.${name} ${
      list ? `with parameters ${list} or with a single unnamed json/jsonb parameter` : 'without parameters'
    }, but no matches were found in the schema cache.`,
    hint: near && `Perhaps you meant to call the function public.${near}`,
  })
}
