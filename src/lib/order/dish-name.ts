/** A dish as it was ordered. The counter keeps its variant in the name, the central server beside it. */
export function dishName({ name, variant_name }: { name: string; variant_name: string | null }): string {
  const variant = variant_name ? `(${variant_name})` : '';
  return name.endsWith(variant) ? name : `${name} ${variant}`;
}
