/** The `sandbox` of a frame for a site from elsewhere: it may do what sites do, but not take the place of the window's page. */
export const siteFreedoms = 'scripts same-origin forms modals downloads popups popups-to-escape-sandbox'.replace(
  /\S+/g,
  'allow-$&',
);

/**
 * Its `allow`. What users have copied is nothing for it, nor what they type elsewhere: many sites take the keys whenever
 * they like, also while nobody sees them.
 */
export const siteFeatures = "clipboard-write; autoplay; fullscreen; focus-without-user-activation 'none'";
