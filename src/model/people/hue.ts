/** The colour of a person or chat without a picture: an angle on the colour wheel, from the id. */
export function hueOf(id: string): number {
  let hue = 0;
  for (const character of id) hue = (hue * 31 + character.charCodeAt(0)) % 360;
  return hue;
}
