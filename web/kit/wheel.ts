/** How far a mouse wheel was turned, in its notches. Touchpads send many small parts of one. */
export const notchesOf = ({ deltaY }: WheelEvent): number => deltaY / 100
