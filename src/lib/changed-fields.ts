/** What somebody has changed in a form since it was opened: the rest may have been changed elsewhere meanwhile. */
export function changedFields<Form extends object>(opened: Form, now: Form): Partial<Form> {
  const names = Object.keys(now) as (keyof Form)[];
  const changed = names.filter((name) => now[name] !== opened[name]);
  return Object.fromEntries(changed.map((name) => [name, now[name]])) as Partial<Form>;
}

export function hasChanges<Form extends object>(opened: Form, now: Form): boolean {
  return Object.keys(changedFields(opened, now)).length > 0;
}
