// Empty on purpose: the precompiled headers need a target to belong to.
