// Prints a line for each of 2500 recipes, with a fault only in number 1234.
for (let recipe = 1; recipe <= 2500; recipe++) {
  console.log(
    recipe === 1234
      ? `Recipe ${recipe} has no temperature for the oven`
      : `Recipe ${recipe} looks fine: ingredients, steps and times are there`,
  );
}
console.log('All recipes have been looked at');
// Unlike process.exit(), this lets pending output finish.
process.exitCode = 1;
