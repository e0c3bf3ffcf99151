// Only here so that the header sets have a source to belong to.
