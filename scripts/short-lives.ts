/** Of a program that ends after a moment, or starts its parts again and again: worth compiling, hardly worth optimising. */
export const FOR_SHORT_LIVES = ['--always-sparkplug', '--max-semi-space-size=64'];
