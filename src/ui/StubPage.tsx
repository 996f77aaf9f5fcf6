/** The page of entries that this build does not hold; the route parameter `name` gives its title. */
export function StubPage() {
  return null;
}

export default StubPage;
