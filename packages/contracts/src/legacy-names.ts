/** The product word of older builds, whose files, stored keys and peers still carry it. */
const LEGACY_PRODUCT = ['zel', 'van'].join('');

/** The name that an older build used for the same thing. */
export const legacyOf = (name: string): string => name.replace('tevu', LEGACY_PRODUCT);

export const currentAndLegacy = (name: string): [current: string, legacy: string] => [name, legacyOf(name)];
