process.env.QUELIX_ALL_CHOICES = '1';
process.argv.splice(2, Infinity, 'e2e/choices');
await import('./test.mjs');
