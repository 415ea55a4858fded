/** The `sandbox` of a frame for a site from elsewhere: it may do what sites do, but not take the place of the window's page. */
export const siteFreedoms = 'scripts same-origin forms modals downloads popups popups-to-escape-sandbox'.replace(
  /\S+/g,
  'allow-$&',
);
