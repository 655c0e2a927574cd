interface BrandFacts {
  /** People choose between light and dark. Without it the app is always light. */
  hasThemes: boolean;
  /** It had an app before this one: the sign-in form leads its users over. */
  hasOlderApp: boolean;
  /** Its name needs more room above the forms of an account. */
  hasLargeLogo: boolean;
  /** Above the control page, for brands that show their name there: a picture of theirs. */
  barLogo?: string;
}

/** What differs between the brands, beside their colours and pictures. */
export const BRANDS = {
  norvane: { hasThemes: true, hasOlderApp: true, hasLargeLogo: false },
  tulvik: { hasThemes: true, hasOlderApp: true, hasLargeLogo: false, barLogo: 'dark-logo2.png' },
  pelmor: { hasThemes: false, hasOlderApp: false, hasLargeLogo: true, barLogo: 'dark-logo.png' },
  vostra: { hasThemes: false, hasOlderApp: true, hasLargeLogo: false, barLogo: 'dark-logo.png' },
} satisfies Record<string, BrandFacts>;

export type Brand = keyof typeof BRANDS;
export const factsOf = (brand: Brand): BrandFacts => BRANDS[brand];
